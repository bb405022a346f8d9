// Texts that nobody has thought of, drawn from one seed: a few signs or lines over and over, until they are as long as an answer may be
// and still be read.
import { expect, it } from 'vitest';
import { createSeededRandom } from '../../lib/random';
import { permissionText } from '../../src/components/conversation-sheets/permission-details';
import { conversationItems, NO_ITEMS } from '../../src/components/conversation/list/conversation-items';
import { otherPlace } from '../../src/components/rich-text/other-place';
import { plainText } from '../../src/components/rich-text/plain-text';
import { NO_MARKDOWN, readMarkdown } from '../../src/components/rich-text/read-markdown';
import { personName } from '../../src/features/friends/model/person-name';

const LENGTH = 48_000;
/** Than half of all texts, on the same machine; these take some milliseconds. */
const TIMES_SLOWER = 50;
const LEAST_MS = 10;

const signs = Array.from('a \n\t*_~`$[]()!<>#|-=\\&:/.@"0龘\u05d0\u0301\u200b\u3000').concat(
  'https://',
  '](',
  '\n\n',
  '[a]: b\n',
  '&amp;',
  '$$',
  '```',
);
const starts = ['', '', '> ', '>> ', '- ', '1. ', '# ', '```', '$$', '|', '***', '    ', '[a]: '];
const ends = ['', 'a', 'a', 'a|b|', '*a', '`a'];

const readers: Readonly<Record<string, (text: string) => unknown>> = {
  answer: (text) =>
    conversationItems([{ kind: 'assistant', id: 'a', messageId: 'm', text, streaming: false }], false, NO_ITEMS).items.map(
      (item) => 'part' in item && !item.part.plain && readMarkdown(item.part.text, item.part.definitions, true, NO_MARKDOWN),
    ),
  'one line': plainText,
  name: (text) => personName(text),
  link: (text) => otherPlace('https://a.example', text),
  command: (command) => permissionText({ metadata: { command }, patterns: [] }),
};

it.each(Object.entries(readers))('any text is soon read as %s', (_as, read) => {
  const random = createSeededRandom(17);
  const oneOf = (all: readonly string[]) => all[Math.floor(random() * all.length)] ?? '';
  const some = (most: number, make: () => string) => Array.from({ length: 1 + Math.floor(random() * most) }, make).join('');
  const timeOf = (text: string) => {
    const began = performance.now();
    read(text);
    return performance.now() - began;
  };
  const texts = Array.from({ length: 300 }, (_, at) => {
    const part = at % 2 === 0 ? some(4, () => oneOf(signs)) : some(3, () => `${oneOf(starts)}${oneOf(ends)}\n`);
    const text = part.repeat(Math.ceil(LENGTH / part.length));
    return { part, text, took: timeOf(text) };
  });
  const usual = texts.map(({ took }) => took).sort((a, b) => a - b)[texts.length / 2] ?? 0;
  const limit = TIMES_SLOWER * Math.max(usual, LEAST_MS);
  // Other programs may have been at work.
  const slow = texts.filter(({ text, took }) => took > limit && timeOf(text) > limit);
  expect(slow.map(({ part }) => part)).toEqual([]);
});
