// What 24 favourite apps cost the start of the home page, without any icon on the phone. Beside it the same page of somebody who has
// none.
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { BrowserContext } from 'playwright-core';
import { startSandbox } from '../sandbox/main';
import { middle } from '../tests/middle';
import type { Benchmark } from './benchmark';
import { buildApp, launchBrowser, phoneScreen } from './browser';
import { signIn, workOfStart } from './start';

const FAVORITES = 24;
const LATER_MS = 1500;

/** How far anything moves after the first drawing, as browsers count it. */
async function shiftOf(context: BrowserContext, url: string): Promise<number> {
  const page = await context.newPage();
  await page.goto(url);
  await page.getByText('lantern-shop').first().waitFor();
  await page.waitForTimeout(LATER_MS);
  const shift = await page.evaluate(
    () =>
      new Promise<number>((resolve) => {
        new PerformanceObserver((list) => {
          resolve(list.getEntries().reduce((sum, entry) => sum + (entry as unknown as { readonly value: number }).value, 0));
        }).observe({ type: 'layout-shift', buffered: true });
        setTimeout(() => {
          resolve(0);
        }, 200);
      }),
  );
  await page.close();
  return shift;
}

export const benchmark: Benchmark = {
  about: 'what the browser works until the home page stands with 24 favourite apps, beside the same page without any',
  heavy: true,
  async run({ size, report }) {
    const folder = mkdtempSync(join(tmpdir(), 'favorites-'));
    const sandbox = await startSandbox({ app: buildApp(folder), seed: 1 });
    const browser = await launchBrowser();
    try {
      const { apps } = sandbox.world.computer('pc-studio').engine;
      apps.mark('tea-timer', false);
      const without = await browser.newContext(phoneScreen);
      await signIn(without, sandbox);
      apps.addMany();
      const ids = apps.all().flatMap(({ id, hasMobileUi }) => (hasMobileUi === false ? [] : [id]));
      for (const id of ids.slice(0, FAVORITES)) apps.mark(id, true);
      const withThem = await browser.newContext(phoneScreen);
      await signIn(withThem, sandbox);
      const page = await withThem.newPage();
      await page.goto(sandbox.url);
      await page
        .getByRole('region', { name: '收藏应用区' })
        .getByRole('button')
        .nth(FAVORITES - 1)
        .waitFor();
      await page.close();
      sandbox.world.faults.add({ silent: true });

      const times = { ours: [] as number[], peer: [] as number[], oursPress: [] as number[], peerPress: [] as number[] };
      for (let round = 0; round < size(40, 1); round++) {
        const ours = await workOfStart(browser, withThem, sandbox.url, 'lantern-shop');
        const peer = await workOfStart(browser, without, sandbox.url, 'lantern-shop');
        times.ours.push(ours.text);
        times.oursPress.push(ours.press);
        times.peer.push(peer.text);
        times.peerPress.push(peer.press);
      }
      report({ figure: 'how far the page moves after its first drawing', ours: await shiftOf(withThem, sandbox.url), goal: 0 });
      const goal = 1.05;
      report({ figure: 'milliseconds of work until the first drawing', ours: middle(times.ours), peer: middle(times.peer), goal });
      report({ figure: 'milliseconds until a press is answered', ours: middle(times.oursPress), peer: middle(times.peerPress), goal });
    } finally {
      await browser.close();
      await sandbox.stop();
      rmSync(folder, { recursive: true });
    }
  },
};
