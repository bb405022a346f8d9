import { expect, it } from 'vitest';
import { createSeededRandom } from '../../../lib/random';
import { cutMarkdown, type MarkdownParts } from './cut-markdown';
import { parseMarkdown } from './parse-markdown';
import { NO_MARKDOWN, readMarkdown } from './read-markdown';
import { wholeFormulas } from './whole-formulas';

const pieces = [
  'text|**重点：**|后面| |\n|\n\n|\n\n|[x]|[x]: http://c\n|[a](http://b)|![p](q.png)|<b>|\\|[ ] |\t|#|- |1. |2|. |> |```|``|`',
  '***|---|===|    |  |*|_|~~|+|:-:|$$|$x_1$',
].flatMap((list) => [...list.split('|'), '|', '|-|-', 'a | b']);

const code = Array.from({ length: 60 }, (_, line) => `const line${line} = ${line}\n${line % 4 === 0 ? '\n' : ''}`).join('');

it.each([
  ['code', `text\n\n\`\`\`ts\n${code}\`\`\`\n\nmore\n\n${code}`],
  ['a command between ticks on a line of its own', `Run\n\n\`\`\`npm install\`\`\`\n\nthen\n\n\`\`\`ts\n${code}\`\`\`\n\nmore`],
  ['code that begins within code', `\`\`\`markdown\n# Read me\n\n\`\`\`bash\n${code}\`\`\`\n\n${code}`],
  ['a last line with words', `\`\`\`\n${code}\`\`\` done\n\n${code}\`\`\`\n\n${code}`],
  ['longer fences around shorter ones', `~~~~\n${code}~~~\n\n${code}~~~~\n\n${code}`],
])('reads each piece of a long answer as within the whole: %s', (_what, text) => {
  const { parts } = cutMarkdown(text);
  expect(parts.length).toBeGreaterThan(1);
  const blocks = (of: string) => parseMarkdown(of).map(({ block }) => block);
  expect(parts.flatMap((part) => blocks(part.text))).toEqual(blocks(text));
});

it('reads a formula as one, whatever blank lines it holds, and none where a price is still being written', () => {
  const shown = (text: string, growing = false) => readMarkdown(wholeFormulas(text), '', growing, NO_MARKDOWN).blocks;
  const formula = (text: string) => ({ kind: 'paragraph', content: [{ kind: 'formula', text }] });
  const [code] = shown('```\n$$\n\n$$\n```');
  expect(code).toEqual({ kind: 'code', text: '$$\n\n$$' });
  expect(shown('$$\na = b\n\nc = d\n$$\n\n$$ x\n\n\ny $$')).toEqual([formula('$$\na = b\nc = d\n$$'), formula('$$ x\ny $$')]);
  const pieces = ['从$5到$', '从$5到$1', '$x$', '$x$ '].map((text) => JSON.stringify(shown(text, true)).includes('formula'));
  expect(pieces).toEqual([false, false, false, true]);
});

it('reads a growing text as if it had always been whole', () => {
  const random = createSeededRandom(7);
  const pick = (count: number) => Math.floor(random() * count);
  for (let round = 0; round < 200; round++) {
    const growing = round % 2 === 0;
    let text = '';
    let read = NO_MARKDOWN;
    let cut: MarkdownParts | undefined;
    for (let step = 0; step < 14; step++) {
      for (let more = pick(3); more >= 0; more--) text += pieces[pick(pieces.length)] ?? '';
      cut = cutMarkdown(text, cut);
      expect(cut).toEqual(cutMarkdown(text));
      read = readMarkdown(text, cut.definitions, growing, read);
      expect(read).toEqual(readMarkdown(text, cut.definitions, growing, NO_MARKDOWN));
    }
  }
});
