// From the tap that opens the user's own page to the frame in which it stands, while the computer has 20,000 models; beside it the same
// page without the section about them, whose script is kept away.
import type { Page } from 'playwright-core';
import { startSandbox } from '../sandbox/main';
import { openHistory, signIn } from '../tests/browser/app';
import { middle } from '../tests/middle';
import type { Benchmark } from './benchmark';
import { buildApp, launchBrowser, phoneScreen, slowDown } from './browser';

/** Runs in the page: the time of the next press until the frame that holds the page's last button. */
const timeOfTap = `new Promise((resolve) => {
  addEventListener('click', ({ timeStamp }) => {
    const look = () => requestAnimationFrame(() => {
      if (document.querySelector('[aria-label=退出登录]') === null) { look(); return; }
      const { port1, port2 } = new MessageChannel();
      port1.onmessage = () => resolve(performance.now() - timeStamp);
      port2.postMessage(0);
    });
    look();
  }, { capture: true, once: true });
})`;

/** The page stays once it has been opened, so each time the app begins anew. */
async function open(page: Page): Promise<number> {
  await page.goto(new URL('/', page.url()).href);
  await page.getByLabel(/^定时任务，5 条/).waitFor();
  // What is loaded ahead of its time has come.
  await page.waitForTimeout(3000);
  await openHistory(page);
  await page.waitForTimeout(500);
  const took = page.evaluate(timeOfTap) as Promise<number>;
  await page.getByRole('button', { name: '打开我的页面' }).click();
  return took;
}

export const benchmark: Benchmark = {
  about: "opening the user's own page with 20,000 models, beside the same page without their section",
  heavy: true,
  async run({ size, report }) {
    const sandbox = await startSandbox({ app: buildApp('dist-web') });
    const browser = await launchBrowser();
    try {
      sandbox.world.computer('pc-studio').engine.crowdModels(20_000);
      const start = async (hasSection: boolean) => {
        const page = await browser.newPage(phoneScreen);
        if (!hasSection) await page.route(/\/ModelSection-/, (route) => route.abort());
        await page.goto(sandbox.addressOf(hasSection ? 'orvo' : 'mara'));
        await signIn(page, '13800138001');
        await page.getByRole('button', { name: /晓禾的工作电脑/ }).click();
        await page.getByLabel(/^定时任务，5 条/).waitFor();
        await slowDown(page);
        return page;
      };
      const [ours, peer] = [await start(true), await start(false)];
      const took = { ours: [] as number[], peer: [] as number[] };
      for (let round = 0; round < size(9, 1); round++) {
        took.peer.push(await open(peer));
        took.ours.push(await open(ours));
      }
      report({ figure: 'milliseconds from the tap to the page', ours: middle(took.ours), peer: middle(took.peer), goal: 1.1 });
    } finally {
      await browser.close();
      await sandbox.stop();
    }
  },
};
