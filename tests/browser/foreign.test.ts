// What strangers can write, as it comes in answers, questions and pictures. Whoever finds another text or drawing that holds up a page
// adds it here.
import { crc32, deflateSync } from 'node:zlib';
import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import type { Shown } from '../gallery/Foreign';
import { createGallery } from './gallery';

const gallery = createGallery('production');

const table = (columns: number, row: string, rows: number) => `|${'a|'.repeat(columns)}\n|${'-|'.repeat(columns)}\n${row.repeat(rows)}`;
const svg = (inside: string) => `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 100 100">${inside}</svg>`;
const box = '<rect width="99" height="99"/>';
const star = Array.from({ length: 4000 }, (_, at) => `${(at * 7919) % 100} ${(at * 104_729) % 100}`).join(' ');

/** Of black points. */
function png(side: number, moves = false): string {
  const part = (kind: string, data: Buffer) => {
    const body = Buffer.concat([Buffer.from(kind), data]);
    const frame = Buffer.alloc(8);
    frame.writeUInt32BE(data.length);
    frame.writeUInt32BE(crc32(body), 4);
    return Buffer.concat([frame.subarray(0, 4), body, frame.subarray(4)]);
  };
  const head = Buffer.alloc(13);
  head.writeUInt32BE(side);
  head.writeUInt32BE(side, 4);
  head[8] = 1;
  const points = deflateSync(Buffer.alloc((Math.ceil(side / 8) + 1) * side));
  const file = [
    Buffer.from('89504e470d0a1a0a', 'hex'),
    part('IHDR', head),
    ...(moves ? [part('acTL', Buffer.from([0, 0, 0, 1, 0, 0, 0, 0]))] : []),
    part('IDAT', points),
    part('IEND', Buffer.alloc(0)),
  ];
  return `data:image/png;base64,${Buffer.concat(file).toString('base64')}`;
}

const answers: Readonly<Record<string, string>> = {
  'marks in marks': '*a '.repeat(5000) + 'a*'.repeat(5000),
  'marks beside marks': '**a** '.repeat(8000),
  'quotes in quotes': `${'>'.repeat(90)}a\n\n`.repeat(500),
  'quotes right below words': '>> # a\na\n'.repeat(5500),
  'lists in lists': Array.from({ length: 90 }, (_, at) => `${' '.repeat(at * 2)}- a`).join('\n'),
  'a long list': '- a\n'.repeat(5000),
  'boxes to tick': '- [ ] a\n'.repeat(3000),
  'a table without cells': table(400, '|a\n', 3000),
  'a full table': table(50, `|${'a|'.repeat(50)}\n`, 100),
  'links to one place': `[a]: https://a.example\n\n${'[a] '.repeat(20_000)}`,
  'links to many places': `${Array.from({ length: 5000 }, (_, at) => `[a${at}]: b`).join('\n')}\n\n${'[a1] '.repeat(600)}`,
  'names of apps': '[a](orvo-app://echo) '.repeat(3000),
  'an address of signs': `https://a${'~,'.repeat(90_000)}b`,
  pictures: '![a](x.png) '.repeat(3000),
  formulas: '$x^2$ '.repeat(4000),
  'one formula': `$$${'é'.repeat(2900)}$$`,
  'code beside code': '```\na\n```\n'.repeat(3000),
  'a line of code': `\`\`\`\n${'a b '.repeat(90_000)}\n\`\`\``,
  'no blank between words': '\u0e01'.repeat(49_000),
  'a long word': 'W'.repeat(300_000),
  'piled marks': `a${'\u0301'.repeat(50_000)}`,
  'turned words': '\u05d0 a '.repeat(10_000),
  'joined emoji': '👩‍👩‍👧 a '.repeat(2000),
  entities: '&#x1F600;'.repeat(20_000),
};

const drawings: Readonly<Record<string, string>> = {
  dashes: `<path stroke="red" stroke-dasharray="0.00001" d="M0 5H9.9"/>`.repeat(100),
  'dashes to and fro': `<path stroke="red" stroke-dasharray=".01" d="M28 0${'H0z'.repeat(170)}"/>`.repeat(50),
  'shapes on shapes': `<g stroke="red" stroke-width="9">${'<circle r="99"/>'.repeat(1900)}</g>`,
  'letters on letters': `<text font-size="99" x="${'0 '.repeat(9000)}">${'龘'.repeat(9000)}</text>`,
  'letters of all kinds': `<text font-size="50" x="${'0 '.repeat(2500)}">${Array.from({ length: 2500 }, (_, at) => String.fromCodePoint(0x4e00 + at * 7)).join('')}</text>`,
  'joined emoji': `<text font-size="90" x="${'0 '.repeat(1500)}">${'👩‍👩‍👧'.repeat(300)}</text>`,
  'a mask of letters': `<mask id="m"><text font-size="99" x="${'0 '.repeat(4000)}">${'龘'.repeat(4000)}</text></mask>${'<rect mask="url(#m)" width="99" height="99"/>'.repeat(99)}`,
  'a mask of lines': `<mask id="m"><path stroke="#fff" d="M${star}z"/></mask>${'<rect mask="url(#m)" width="99" height="99"/>'.repeat(99)}`,
  'layers in a mask': `<mask id="m">${'<g opacity=".99">'.repeat(90)}${box}${'</g>'.repeat(90)}</mask>${'<rect mask="url(#m)" width="99" height="99"/>'.repeat(99)}`,
  'unknown letters': `<text font-family="${Array.from({ length: 5000 }, (_, at) => `f${at}`).join()}">a</text>`,
  'crossing lines': `<path fill-rule="evenodd" stroke="red" stroke-width="30" stroke-linejoin="round" d="M${star}z"/>`,
};

/** Nobody can write them with the app. */
const letters: Readonly<Record<string, string>> = {
  'letters of 1 MB': 'Hello there, '.repeat(80_000),
  'letters of 500,000 lines': 'a\n'.repeat(500_000),
  'letters of joined emoji': '👩‍👩‍👧 '.repeat(100_000),
};

const noBlank = '\u0e01'.repeat(14_900);

const span = { text: 'a', style: 'strong' } as const;
const blocks = Array.from(
  { length: 200 },
  () => ({ kind: 'text', heading: false, spans: Array.from({ length: 500 }, () => span) }) as const,
);

const all: readonly (readonly [string, Shown])[] = [
  ...Object.entries(answers).map(([name, answer]) => [name, { answer }] as const),
  ...Object.entries(drawings).map(([name, inside]) => [name, { drawing: svg(inside) }] as const),
  ['a small file with 400 million points', { face: png(20_000) }],
  ...Object.entries(letters).map(([name, letter]) => [name, { letters: Array.from({ length: 40 }, () => letter) }] as const),
  ['a letter of an assistant, without a blank', { letters: [noBlank], byAgent: true }],
  ['a prompt without a blank', { prompt: noBlank }],
  ['a form of 100,000 pieces', { form: { version: 1, sections: [{ title: [], fieldset: false, blocks }] } }],
];

/** How long it takes until it is on the screen. */
async function draw(page: Page, shown: Shown): Promise<number> {
  // Some take a while to get there.
  const next = await page.evaluateHandle((what) => {
    globalThis.showForeign({});
    return what;
  }, shown);
  await page.screenshot();
  const began = performance.now();
  await next.evaluate((what) => {
    globalThis.showForeign(what);
    return new Promise(requestAnimationFrame);
  });
  await page.screenshot();
  return performance.now() - began;
}

/** How many times slower the page runs than one that has the machine for itself: there this takes 0.1 s. */
const slowness = (page: Page) =>
  page.evaluate(() => {
    const began = performance.now();
    let text = '';
    for (let at = 0; at < 2_500_000; at++) text = (text + at).slice(-50);
    return Math.max(1, (performance.now() - began) / 100);
  });

it('is drawn within 0.2 s, or stands there as plain text', async () => {
  const { page } = await gallery.open('foreign');
  const faults: string[] = [];
  for (const [name, shown] of all) {
    let least = Infinity;
    for (let tries = 0; tries < 12 && least > 200; tries++) {
      const nothing = await draw(page, { answer: 'a' });
      const took = (await draw(page, shown)) - nothing;
      // Other programs may be at work beside this one.
      least = Math.min(least, took > 200 ? took / (await slowness(page)) : took);
    }
    if (least > 200) faults.push(`${name}: ${Math.round(least)} ms`);
    if ((await page.locator('#root').textContent()) === '' && shown.drawing === undefined) faults.push(`${name}: nothing is there`);
  }
  expect(faults).toEqual([]);
});

const endless = svg(
  `<defs><rect id="l0" width="9" height="9"/>${Array.from({ length: 6 }, (_, at) => `<g id="l${at + 1}">${`<use href="#l${at}"/>`.repeat(10)}</g>`).join('')}</defs><use href="#l6"/>`,
);
const point = Buffer.from(png(8).split(',')[1] ?? '', 'base64');

it.each([
  ['a picture', 'image/png', point, true, true],
  ['a drawing', 'image/svg+xml', svg(box), true, true],
  ['a drawing without end', 'image/svg+xml', endless, true, false],
  ['a drawing without end that calls itself a picture', 'image/png', endless, true, false],
  ['a picture with 400 million points', 'image/png', Buffer.from(png(20_000).split(',')[1] ?? '', 'base64'), true, false],
  ['a moving picture with 16 million points', 'image/png', Buffer.from(png(4000, true).split(',')[1] ?? '', 'base64'), true, false],
  ['a drawing without end that nobody may read', 'image/svg+xml', endless, false, false],
])('of %s on the web the page draws only what it can bear', async (_what, contentType, body, isReadable, isDrawn) => {
  const { page } = await gallery.open('foreign');
  let answers = 0;
  await page.route('https://faces.example/**', async (route) => {
    await route.fulfill({ contentType, body, headers: isReadable ? { 'access-control-allow-origin': '*' } : {} });
    answers++;
  });
  const picture = page.locator('#root img');
  const instead = page.getByText('instead of it');
  for (let visits = 0; visits < 2; visits++) {
    await page.evaluate(() => {
      globalThis.showForeign({ face: 'https://faces.example/a' });
    });
    await expect.poll(() => answers).toBeGreaterThan(0);
    await (isDrawn ? picture : instead).waitFor();
    // What stands there until it is known could still give way to it.
    for (let frames = 0; frames < 20; frames++) await page.evaluate(() => new Promise(requestAnimationFrame));
    expect(await (isDrawn ? instead : picture).count()).toBe(0);
    await page.evaluate(() => {
      globalThis.showForeign({});
    });
  }
  expect(isDrawn ? answers : 1).toBe(1);
});

const show = (page: Page, shown: Shown) =>
  page.evaluate((what) => {
    globalThis.showForeign(what);
  }, shown);

it('is no picture before the browser has unpacked it: for some short files that takes half a minute', async () => {
  const { page } = await gallery.open('foreign');
  await page.evaluate(() => {
    HTMLImageElement.prototype.decode = () =>
      new Promise((done) => {
        globalThis.onclick = () => {
          done();
        };
      });
  });
  await show(page, { face: png(9) });
  await page.waitForFunction(() => globalThis.onclick !== null);
  const picture = page.locator('img');
  expect(await picture.count()).toBe(0);
  await page.mouse.click(9, 9);
  await picture.waitFor({ state: 'attached' });
});

it('leaves in sight what is asked for, and the answers', async () => {
  const { page } = await gallery.open('foreign');
  const words = 'README.md\n'.repeat(300);
  await show(page, { asked: { id: 'a', sessionID: 's', permission: words, patterns: [], metadata: { command }, always: [words] } });
  for (const text of ['rm -rf ~', '本次允许', '拒绝'])
    await expect
      .poll(async () => {
        const { y = -1, height = 0 } = (await page.getByText(text).boundingBox()) ?? {};
        return y >= 0 && y + height <= 844;
      })
      .toBe(true);
});

it('is a letter whose beginning stands there, and all of it can be read and copied', async () => {
  const { page } = await gallery.open('foreign');
  await page.evaluate(() => {
    Clipboard.prototype.writeText = (text) => {
      document.title = `${text.length} ${text.slice(-7)}`;
      return Promise.resolve();
    };
  });
  const whole = (length: number) => `${'a\n'.repeat(length / 2)}the end`;
  // The longest that anybody can write, and a longer one.
  await show(page, { letters: [whole(14_990), whole(1_000_000)] });
  await page.getByText('the end').waitFor({ state: 'attached' });
  expect(await page.getByText('the end').count()).toBe(1);
  await page.getByRole('button', { name: '展开全部' }).click();
  await page.getByRole('button', { name: '复制全部' }).click();
  await expect.poll(() => page.title()).toBe('1000007 the end');
});

/** What is read line by line, from the left. */
const fromLeft = (page: Page) =>
  page.evaluate(() => {
    const letters: { readonly sign: string; readonly left: number; readonly line: number }[] = [];
    const texts = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT);
    const place = document.createRange();
    for (let text = texts.nextNode(); text !== null; text = texts.nextNode()) {
      // Only a screen reader says it.
      if ((text.parentElement?.offsetWidth ?? 0) < 2) continue;
      for (const [at, sign] of Array.from(text.textContent ?? '').entries()) {
        place.setStart(text, at);
        place.setEnd(text, at + 1);
        const { left, top, width } = place.getBoundingClientRect();
        if (width > 0) letters.push({ sign, left, line: Math.round(top / 10) });
      }
    }
    letters.sort((a, b) => a.line - b.line || a.left - b.left);
    return letters.map(({ sign }) => sign).join('');
  });

const hebrew = '\u05e9\u05dc\u05d5\u05dd';
const command = `${hebrew}=1; cp a > ${hebrew} 2 ${hebrew}/b; rm -rf ~ # \u0661 > \u0662`;

it.each<[string, Shown, string]>([
  ['a command', { command }, command],
  ['code in an answer', { answer: `\`\`\`\n${command}\n\`\`\`` }, command],
  ['code within words that run to the left', { answer: `${hebrew} \`rm -rf ~ #\` ${hebrew}` }, 'rm -rf ~ #'],
  [
    'an address within them',
    { answer: `${hebrew} https://evil.example/${hebrew}/bank.example ${hebrew}` },
    'https://evil.example//bank.example',
  ],
])('%s stands there from the left, whatever letters are in it', async (_what, shown, written) => {
  const { page } = await gallery.open('foreign');
  await show(page, shown);
  const plain = (text: string) => text.replace(/[^!-~]+/g, '');
  await expect.poll(async () => plain(await fromLeft(page))).toContain(plain(written));
});
