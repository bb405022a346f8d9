// From the tap on a mini app to its drawn page. Beside it the same files from a plain server, in a bare frame.
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { Frame, Page } from 'playwright-core';
import { startSandbox } from '../sandbox/main';
import { middle } from '../tests/middle';
import type { Benchmark } from './benchmark';
import { buildApp, launchBrowser, phoneScreen, slowDown } from './browser';
import { signIn } from './start';

/** It did not come from the market, so nobody is asked who may open it. */
const APP = '我的小工具';

const isPage = (frame: Frame) => /\/index\.html($|#)/.test(frame.url()) && !frame.url().includes('~site');

/** When the page in the frame was drawn first, on the clock of all pages. */
async function drawnAt(page: Page): Promise<number> {
  while (!page.frames().some(isPage)) await page.waitForTimeout(5);
  const drawn = await page
    .frames()
    .find(isPage)
    ?.evaluate(
      () =>
        new Promise<number>((resolve) => {
          new PerformanceObserver((list) => {
            for (const { name, startTime } of list.getEntries())
              if (name === 'first-contentful-paint') resolve(performance.timeOrigin + startTime);
          }).observe({ type: 'paint', buffered: true });
        }),
    );
  return drawn ?? NaN;
}

const noteTap = () => {
  addEventListener(
    'click',
    ({ timeStamp }) => {
      Object.assign(globalThis, { tappedAt: performance.timeOrigin + timeStamp });
    },
    { capture: true },
  );
};

/** When a page lay in front first: one may be drawn before that, beneath all others. */
const inFrontAt = (page: Page): Promise<number> =>
  page.evaluate(async () => {
    while (document.elementFromPoint(150, 120)?.tagName !== 'IFRAME') await new Promise(requestAnimationFrame);
    // The frame of this change is drawn first.
    await new Promise((resolve) => setTimeout(resolve));
    return performance.timeOrigin + performance.now();
  });

async function tap(page: Page, name: string): Promise<number> {
  const button = page.getByRole('button', { name }).first();
  await button.waitFor();
  await page.waitForTimeout(1500);
  await slowDown(page);
  const inFront = inFrontAt(page);
  await button.click();
  const drawn = Math.max(await drawnAt(page), await inFront);
  const took = drawn - Number(await page.evaluate('tappedAt'));
  await page.close();
  return took;
}

export const benchmark: Benchmark = {
  about: 'from the tap on a mini app that lies on the phone to its drawn page, beside a bare frame',
  heavy: true,
  async run({ size, report }) {
    const sandbox = await startSandbox({ app: buildApp('dist-web'), seed: 1 });
    const browser = await launchBrowser();
    const files = new Map<string, string>();
    const server = createServer(({ url = '' }, reply) => {
      const text = files.get(url) ?? '';
      reply
        .writeHead(200, {
          'content-type': url.endsWith('.js') ? 'text/javascript; charset=utf-8' : 'text/html; charset=utf-8',
          'cache-control': 'no-store',
        })
        .end(text);
    }).listen(0);
    try {
      const context = await browser.newContext({ ...phoneScreen, hasTouch: true });
      await context.addInitScript(noteTap);
      const url = sandbox.addressOf('orvo');
      await signIn(context, { ...sandbox, url });
      const ours = async () => {
        const page = await context.newPage();
        await page.goto(`${url}/apps`);
        return tap(page, APP);
      };
      const first = await context.newPage();
      await first.goto(`${url}/apps`);
      await first.getByRole('button', { name: APP }).click();
      await drawnAt(first);
      for (const name of ['/index.html', '/boot.js'])
        files.set(
          name,
          (await first
            .frames()
            .find(isPage)
            ?.evaluate((path) => fetch(path).then((reply) => reply.text()), name)) ?? '',
        );
      await first.close();
      const { port } = server.address() as AddressInfo;
      files.set(
        '/',
        `<!doctype html><button onclick="document.body.append(Object.assign(document.createElement('iframe'), { src: 'http://page.orvo.localhost:${port}/index.html' }))">${APP}</button>`,
      );
      const peer = async () => {
        const page = await context.newPage();
        await page.goto(`http://orvo.localhost:${port}/`);
        return tap(page, APP);
      };
      const took = { ours: [] as number[], peer: [] as number[] };
      for (let turn = 0; turn < size(7, 1); turn++) {
        took.ours.push(await ours());
        took.peer.push(await peer());
      }
      report({ figure: 'milliseconds from the tap to the drawn page', ours: middle(took.ours), peer: middle(took.peer), goal: 1.5 });
    } finally {
      await browser.close();
      await sandbox.stop();
      server.close();
    }
  },
};
