import { expect, it } from 'vitest';
import { parseMarkdown } from './parse-markdown';

const read = (text: string) => parseMarkdown(text).map(({ block }) => block);
const paragraph = (...content: (object | string)[]) => [{ kind: 'paragraph', content }];
const strong = (text: string) => ({ kind: 'strong', content: [text] });

it.each<[string, string, object[]]>([
  ['emphasis beside Chinese signs', '**重点：**后面**“引号”**的', paragraph(strong('重点：'), '后面', strong('“引号”'), '的')],
  ['markup as text', 'a <script>alert(1)</script>\n<img src=x onerror=y>', paragraph('a <script>alert(1)</script>\n<img src=x onerror=y>')],
  [
    'addresses as written, up to a Chinese sign',
    '见https://a.b/路?q=1。README.md',
    paragraph('见', link('https://a.b/路?q=1'), '。README.md'),
  ],
  [
    'addresses without the sentence around them',
    '(**https://a.b/c_(d)**), xhttp://e https://.',
    paragraph('(', { kind: 'strong', content: [link('https://a.b/c_(d)')] }, '), xhttp://e https://.'),
  ],
  ['links that lead nowhere good', '[x](javascript:alert(1))', paragraph({ kind: 'link', address: 'javascript:alert(1)', content: ['x'] })],
  ['pictures of the computer', '![图](C:\\我的 图.png)', paragraph('![图](C:\\我的 图.png)')],
  ['pictures', '![图](out/图.svg)', paragraph({ kind: 'picture', address: 'out/图.svg', name: '图' })],
  [
    'formulas whole, and prices as text',
    '$a_1*b*c_2$ 和 $5 到 $6，从$5到$10\n\n$$\n- x_1\n= *y*\n$$',
    [...paragraph(formula('$a_1*b*c_2$'), ' 和 $5 到 $6，从$5到$10'), ...paragraph(formula('$$\n- x_1\n= *y*\n$$'))],
  ],
  [
    'diagrams, closed or not',
    '```mermaid\nA --> B\n```\n```mermaid x\nC\n```\n```mermaid\nD',
    [
      { kind: 'diagram', source: 'A --> B' },
      { kind: 'code', text: 'C' },
      { kind: 'diagram', source: 'D', open: true },
    ],
  ],
  [
    'no formula in code',
    '`$a`$b\n```\n$HOME/$USER\n```',
    [...paragraph({ kind: 'code', text: '$a' }, '$b'), { kind: 'code', text: '$HOME/$USER' }],
  ],
  [
    'what is to be ticked',
    '3. [x] a\n4. b',
    [{ kind: 'list', first: 3, items: [{ done: true, blocks: paragraph('a') }, { blocks: paragraph('b') }] }],
  ],
  [
    'tables',
    '|a|b|\n|-|-:|\n|1|**2**|',
    [
      {
        kind: 'table',
        align: ['left', 'right'],
        rows: [
          [['a'], ['b']],
          [['1'], [strong('2')]],
        ],
      },
    ],
  ],
])('reads %s', (_what, text, blocks) => {
  expect(read(text)).toEqual(blocks);
});

function formula(text: string) {
  return { kind: 'formula', text };
}
function link(address: string) {
  return { kind: 'link', address, content: [address] };
}
