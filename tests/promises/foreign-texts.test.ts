// Texts that nobody has thought of, drawn from one seed: a few signs or lines over and over, until they are as long as an answer may be
// and still be read.
import { expect, it } from 'vitest';
import { createSeededRandom } from '../../lib/random';
import { workspaceKeyOf } from '../../shared/agent-contract/workspace-key';
import { permissionText } from '../../src/components/conversation-sheets/permission-details';
import { conversationItems, NO_ITEMS } from '../../src/components/conversation/list/conversation-items';
import { cutMarkdown } from '../../src/components/rich-text/cut-markdown';
import { otherPlace } from '../../src/components/rich-text/other-place';
import { plainText } from '../../src/components/rich-text/plain-text';
import { NO_MARKDOWN, readMarkdown } from '../../src/components/rich-text/read-markdown';
import { deviceGateRouteExempt } from '../../src/components/shell/routes';
import { harmlessDrawing } from '../../src/features/control-plane/prompts/model/ask/ask-svg';
import { personName } from '../../src/features/friends/model/person-name';
import { calls } from '../../src/features/mini-apps/bridge/calls';

const LENGTH = 48_000;
/** Than half of all texts, on the same machine; these take some milliseconds. */
const TIMES_SLOWER = 50;
const LEAST_MS = 10;

const signs = Array.from('a \n\r\t*_~`$[]()!<>#|-=\\&:/.@"0龘\u05d0\u0301\u200b\u3000').concat(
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
/** They once took minutes; chance alone seldom comes upon them. */
const found = ['=', '/', 'a', '>[\r'];

const readers: Readonly<Record<string, (text: string) => unknown>> = {
  answer: (text) =>
    conversationItems([{ kind: 'assistant', id: 'a', messageId: 'm', text, streaming: false }], false, NO_ITEMS).items.map(
      (item) => 'part' in item && !item.part.plain && readMarkdown(item.part.text, item.part.definitions, true, NO_MARKDOWN),
    ),
  'one line': plainText,
  name: (text) => personName(text),
  link: (text) => otherPlace('https://a.example', text),
  command: (command) => permissionText({ metadata: { command }, patterns: [] }),
  'an answer to be cut': (text) => cutMarkdown(text.repeat(4)),
  drawing: (text) => harmlessDrawing(`<svg ${text.slice(0, 32_000)}/>`),
  'the path of a page': deviceGateRouteExempt,
  workspace: (text) => workspaceKeyOf(text),
  "a mini app's file"(dataBase64) {
    try {
      return calls.get('saveAndShare')?.read({ dataBase64 }, { method: '', params: {} });
    } catch {
      return 'refused';
    }
  },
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
    const drawn = at % 2 === 0 ? some(4, () => oneOf(signs)) : some(3, () => `${oneOf(starts)}${oneOf(ends)}\n`);
    const part = found[at] ?? drawn;
    // Whoever looks for its end is not there at once.
    const text = `${part.repeat(Math.ceil(LENGTH / part.length))};`;
    return { part, text, took: timeOf(text) };
  });
  const usual = texts.map(({ took }) => took).sort((a, b) => a - b)[texts.length / 2] ?? 0;
  const limit = TIMES_SLOWER * Math.max(usual, LEAST_MS);
  // Other programs may have been at work.
  const slow = texts.filter(({ text, took }) => took > limit && timeOf(text) > limit);
  expect(slow.map(({ part }) => part)).toEqual([]);
});
