import { chromium, type Page } from 'playwright-core';
import { expect, inject, it } from 'vitest';
import { buildScript } from '../conversation/build-script';
import type { ConversationPage } from '../conversation/page';

declare const conversation: ConversationPage;
declare global {
  // What grows while the reader scrolls.
  var answer: Promise<void>;
}

const TEXT = '#root [dir=auto]';
const HEADLINE = '#root [aria-expanded]';

/** Looks at every frame while something happens: how far what was in the middle strays, and the newest end. */
async function during(page: Page, happens: () => unknown, { ms = 300, of = TEXT } = {}) {
  const watching = page.evaluate(async (selector) => {
    // Sizes are told last of all, right before a frame is painted.
    const painting = () =>
      new Promise((resolve) => {
        requestAnimationFrame(() => {
          new ResizeObserver((_sizes, observer) => {
            observer.disconnect();
            resolve(undefined);
          }).observe(document.body);
        });
      });
    const scroller = Array.from(document.querySelectorAll('#root *')).find((each) => getComputedStyle(each).overflowY === 'auto');
    const places = Array.from(document.querySelectorAll(selector), (text) => ({ text, top: text.getBoundingClientRect().top }));
    const read = places.filter(({ top }) => top > 100 && top < 650).at(-1);
    const [first] = places;
    const worst = { text: 0, end: 0, first: 0 };
    const watch = { goesOn: true as boolean };
    Object.assign(globalThis, { watch });
    while (watch.goesOn) {
      await painting();
      if (read) worst.text = Math.max(worst.text, Math.abs(read.text.getBoundingClientRect().top - read.top));
      if (first?.text.isConnected === false) worst.first++;
      if (scroller) worst.end = Math.max(worst.end, scroller.scrollHeight - scroller.clientHeight - scroller.scrollTop);
    }
    return worst;
  }, of);
  await page.evaluate(happens);
  await page.waitForTimeout(ms);
  await page.evaluate('watch.goesOn = false');
  return watching;
}

it('leaves the reader in peace, and never loses the newest end', async () => {
  const browser = await chromium.connect(inject('browser'));
  try {
    const script = await buildScript('tests/conversation/page.tsx');
    const open = async (rows: number) => {
      const page = await browser.newPage({ viewport: { width: 412, height: 800 } });
      await page.setContent('<style>body { margin: 0 }</style>');
      await page.addScriptTag({ content: script });
      await page.evaluate((count) => {
        conversation.prepare(count, 0);
        conversation.open(false);
      }, rows);
      await page.evaluate(() => conversation.rest());
      return page;
    };
    const short = await open(3);
    const growths = [];
    for (let row = 0; row < 8; row++) growths.push((await during(short, () => conversation.append(1), { ms: 100 })).first);
    expect(Math.max(...growths)).toBe(0);

    const page = await open(200);
    expect((await during(page, () => conversation.stream(3000, 30, 30))).end).toBeLessThan(1);
    // Where rows go and come back, the browser scrolls by itself. That is not the reader.
    await during(page, () => conversation.flicker());
    expect((await during(page, () => conversation.append(5))).end).toBeLessThan(1);

    // What opens at a tap stays under the finger, also where one follows; closed again, one follows as before.
    const tap = () => {
      Array.from(document.querySelectorAll<HTMLElement>('#root [aria-expanded]')).at(-1)?.click();
    };
    const opening = await during(page, tap, { ms: 500, of: HEADLINE });
    expect(opening.text).toBeLessThan(1);
    expect(opening.end).toBeGreaterThan(30);
    await during(page, tap, { ms: 900 });
    expect((await during(page, () => conversation.append(3))).end).toBeLessThan(1);

    await page.evaluate(() => {
      globalThis.answer = conversation.stream(3000, 30, 30);
    });
    await page.mouse.move(200, 400);
    await page.mouse.wheel(0, -400);
    await page.evaluate(() => conversation.rest());
    const growing = await during(page, () => answer.then(() => conversation.stream(6000, 60, 30)));
    expect(growing.end).toBeGreaterThan(500);
    const shifts = [growing.text];
    await page.mouse.wheel(0, -1500);
    await page.evaluate(() => conversation.rest());
    for (const change of [() => conversation.append(5), () => conversation.prepend(50), () => conversation.enlargeAbove()]) {
      shifts.push((await during(page, change)).text);
    }
    expect(shifts.map(Math.round)).toEqual([0, 0, 0, 0]);
  } finally {
    await browser.close();
  }
});
