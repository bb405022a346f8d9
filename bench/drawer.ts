// From the tap that opens the history to the frame in which its sessions stand, with thousands of them, in a slowed browser.
import type { Page } from 'playwright-core';
import { startSandbox } from '../sandbox/main';
import { openHistory, signIn } from '../tests/browser/app';
import { middle } from '../tests/middle';
import type { Benchmark } from './benchmark';
import { buildApp, launchBrowser, slowDown } from './browser';

/** Runs in the page: the time of the next press until the frame that holds the first row. */
const watchTap = `globalThis.watchTap = () => new Promise((resolve) => {
  addEventListener('click', ({ timeStamp }) => {
    const look = () => requestAnimationFrame(() => {
      if (document.querySelector('[role=dialog] [aria-label*="，"]') === null) { look(); return; }
      const { port1, port2 } = new MessageChannel();
      port1.onmessage = () => resolve(performance.now() - timeStamp);
      port2.postMessage(0);
    });
    look();
  }, { capture: true, once: true });
});`;

const closeHistory = async (page: Page) => {
  await page.getByRole('button', { name: '关闭抽屉' }).click();
  await page.getByRole('button', { name: '关闭抽屉' }).waitFor({ state: 'detached' });
};

/** Runs in the page: the phone asks for the sessions page by page. The way to more is the last row, drawn when one gets there. */
const loadAll = `(async () => {
  const list = Array.from(document.querySelectorAll('[role=dialog] *')).find((each) => getComputedStyle(each).overflowY === 'auto');
  for (let looks = 0; looks < 20; looks++) {
    list.scrollTop = list.scrollHeight;
    const more = document.querySelector('[aria-label=加载更多历史会话]');
    if (more !== null) looks = 0;
    more?.click();
    await new Promise((go) => setTimeout(go, 50));
  }
})()`;

export const benchmark: Benchmark = {
  about: 'opening the history of 2,000 sessions in 300 workspaces, in a slowed browser',
  heavy: true,
  async run({ size, report }) {
    const sandbox = await startSandbox({ app: buildApp('dist-web'), seed: 1, kind: 'big' });
    const browser = await launchBrowser();
    try {
      const page = await browser.newPage({ viewport: { width: 412, height: 800 }, locale: 'zh-CN' });
      await page.goto(sandbox.url);
      await signIn(page, '13800138002');
      await page.getByRole('button', { name: /Archive/ }).click();
      await openHistory(page);
      await page.getByRole('button', { name: /，/ }).first().waitFor();
      await page.evaluate(loadAll);
      await closeHistory(page);
      await page.evaluate(watchTap);
      await slowDown(page);
      const took: number[] = [];
      for (let round = 0; round < size(9, 1); round++) {
        const told = page.evaluate('watchTap()') as Promise<number>;
        await openHistory(page);
        took.push(await told);
        await page.waitForTimeout(1500);
        await closeHistory(page);
        await page.waitForTimeout(500);
      }
      report({ figure: 'milliseconds from the tap to the rows', ours: middle(took), goal: 100 });
    } finally {
      await browser.close();
      await sandbox.stop();
    }
  },
};
