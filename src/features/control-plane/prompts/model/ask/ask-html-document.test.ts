import { describe, expect, it } from 'vitest';
import { readAskHtmlDocument, safeAskImageSource } from './ask-html-document';
import { harmlessPart, safeAskSvg } from './ask-svg';
import { isQuickSvg } from './quick-svg';

const document = (...blocks: readonly object[]) => ({
  version: 1,
  sections: [{ title: [{ text: 'T', style: 'em' }], fieldset: true, blocks }],
});
const span = { text: 'a' };

it.each<[string, boolean, unknown]>([
  [
    'blocks of every kind',
    true,
    document(
      { kind: 'text', spans: [span], heading: true },
      { kind: 'list', items: [[span]], ordered: false },
      { kind: 'pre', text: '' },
      { kind: 'table', rows: [], headerRows: 0 },
      { kind: 'image', src: 'https://host/a.png', alt: '' },
      { kind: 'svg', markup: '<svg/>', alt: '' },
      { kind: 'field', name: 'f' },
    ),
  ],
  ['2048 blocks', true, document(...Array.from({ length: 2048 }, () => ({ kind: 'pre', text: '' })))],
  ['2049 blocks', false, document(...Array.from({ length: 2049 }, () => ({ kind: 'pre', text: '' })))],
  ['a third field', false, { ...document(), more: 1 }],
  ['a section without its frame', false, { version: 1, sections: [{ title: [], blocks: [] }] }],
  ['more header rows than rows', false, document({ kind: 'table', rows: [[[span]]], headerRows: 2 })],
  ['an unknown style', false, document({ kind: 'text', spans: [{ text: 'a', style: 'underline' }], heading: false })],
  ['one place twice', false, document({ kind: 'field', name: 'f' }, { kind: 'field', name: 'f' })],
  ['a drawing that is not safe', false, document({ kind: 'svg', markup: '<svg><script/></svg>', alt: '' })],
])('a document with %s', (_name, isTaken, value) => {
  expect(readAskHtmlDocument(value)).toEqual(isTaken ? value : undefined);
});

it('shows images from the web and images that came along', () => {
  const sources = [
    'data:image/png;base64,iVBORw==',
    'http://host/a',
    'data:image/svg+xml;base64,aaaa',
    'data:image/png;base64,iV BO',
    'data:image/png;base64,a===',
    'https://me@host/a',
    'file:///a',
    'a.png',
    5,
  ];
  expect(sources.map(safeAskImageSource)).toEqual([true, true, false, false, false, false, false, false, false]);
});

describe('a drawing', () => {
  const svg = (inside: string) => `<svg xmlns="http://www.w3.org/2000/svg">${inside}</svg>`;

  it.each([
    ['nothing in it', ' <svg />\n'],
    ['a gradient of its own', svg('<linearGradient id="grad-1"><stop offset="0"/></linearGradient><rect fill="url(#grad-1)"/>')],
    ['masks beside each other', svg('<mask id="m"><rect fill="url(#g)"/></mask><g clip-path="url(#c)"><rect mask="url(#m)"/></g>')],
    ['text', svg("<text x = '1'>a & b</text>")],
    ['dashed lines', svg('<path d="M0 5H900" stroke="#777777" stroke-dasharray="4 2"/>'.repeat(9))],
    ['a dashed grid', svg('<line x1="20" y1="400" x2="600" y2="400" stroke-dasharray="4 2"/>'.repeat(20))],
    ['a dashed chart', svg(`<polyline points="${'4,90 8,70 '.repeat(50)}" stroke-dasharray="5"/><circle r="90" stroke-dasharray="3 3"/>`)],
    [
      'many small clips',
      svg(Array.from('abcdefghijklmnop', (id) => `<clipPath id="${id}"><rect/></clipPath><g clip-path="url(#${id})"/>`).join('')),
    ],
  ])('is shown: %s', (_what, markup) => {
    expect([safeAskSvg(markup), isQuickSvg(markup)]).toEqual([true, true]);
  });

  it.each([
    '<?xml version="1.0"?><svg/>',
    '<svg/><svg/>',
    '<svg/>text',
    '<SVG/>',
    '<svg>',
    '<svg></g>',
    '<svg></svg >',
    '<g/>',
    '<svg xmlns="http://other"/>',
    ...[
      '<!-- c -->',
      '<![CDATA[a]]>',
      '<script>alert(1)</script>',
      '<foreignObject/>',
      '<a href="#x"/>',
      '<rect style="fill:red"/>',
      '<rect onload="x"/>',
      '<rect fill=red/>',
      '<rect fill/>',
      '<rect fill="red" fill="blue"/>',
      '<rect fill="&#117;rl(x)"/>',
      '<rect fill="\\75rl(x)"/>',
      '<rect fill="javascript:x"/>',
      '<rect fill="url(//host/a)"/>',
      '<rect fill="url( #a)"/>',
      '<rect fill="URL(#a)"/>',
      '<rect fill="url(#a) red"/>',
      '<text x="a>b"/>',
      'a > b',
      '\u0007',
    ].map(svg),
  ])('is refused: %s', (markup) => {
    expect(safeAskSvg(markup)).toBe(false);
  });

  it('of a drawing program is shown without what is not known to be harmless', () => {
    const drawn = harmlessPart(
      '<?xml version="1.0"?>\n<!-- a > b --><!DOCTYPE svg PUBLIC "x" "y"><svg xmlns="http://www.w3.org/2000/svg" class="icon" data-name="1">' +
        '<metadata><rdf:RDF><a/></rdf:RDF></metadata><script>alert(1)</script><path onload="x()" style="fill:#fff;color:red" d="M0 0"/></svg>',
    );
    expect([drawn, safeAskSvg(drawn)]).toEqual([svg('<path fill="#fff" d="M0 0"/>'), true]);
    for (const hostile of ['<svg><script>', svg('<g>'), `<svg>${'<!--'.repeat(8000)}`, '<html><svg/></html>'])
      expect(safeAskSvg(harmlessPart(hostile))).toBe(false);
  });

  it.each([
    '<mask id="m" mask="url(#m)"/>',
    '<clipPath id="a"><g><rect mask = "url(#m)"/></g></clipPath>',
    '<g opacity="0.9">'.repeat(40) + '</g>'.repeat(40),
    `<clipPath id="a"><text>${'字'.repeat(300)}</text></clipPath>${'<rect clip-path="url(#a)"/>'.repeat(20)}`,
    `<mask id="a"><mask id="b"><text>${'字'.repeat(300)}</text></mask></mask>${'<rect mask="url(#b)"/>'.repeat(20)}`,
    '<circle r="99"/>'.repeat(900),
    `<text>${'字'.repeat(5000)}</text>`,
    `<text font-family="${'x,'.repeat(900)}">a</text>`,
    '<g stroke-dasharray="0.00001"><path d="M0 5H9.9"/></g>',
    '<text stroke-dasharray="1">a</text>',
    '<circle r="100%" stroke-dasharray="1"/>',
    `<path stroke-dasharray=".01" d="M28 0${'H0z'.repeat(170)}"/>`,
    '<path stroke-dasharray=".01" d="M0 0a9 9 0 1123 .5"/>',
    `<path stroke-dasharray="1" d="M0 0q0 99 0 0${'t0 0'.repeat(99)}"/>`,
    '<path stroke-dasharray="1" d="M0 0A1 .0001 0 0 0 0 9"/>',
  ])('is safe, but left out because of the time that it takes: %#', (inside) => {
    expect([safeAskSvg(svg(inside)), isQuickSvg(svg(inside))]).toEqual([true, false]);
  });
});
