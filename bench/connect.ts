// From the app's first request to "connected" through the cloud, beside the same requests in a row.
import { startSandbox } from '../sandbox/main';
import type { connectPage } from '../tests/browser/pages/connect-page';
import { serveModules } from '../tests/browser/serve-modules';
import { middle } from '../tests/middle';
import type { Benchmark } from './benchmark';
import { launchBrowser } from './browser';

export const benchmark: Benchmark = {
  about: 'connecting through the cloud with 100 ms of delay on each request, beside the same requests one after another',
  heavy: true,
  async run({ size, report }) {
    const modules = await serveModules(['zustand', 'zustand/vanilla']);
    const { world, stop } = await startSandbox({ seed: 1, chores: 0 });
    const browser = await launchBrowser();
    try {
      const page = await browser.newPage();
      await page.goto(`${modules.url}/tests/browser/pages/connect-page.html`);
      await page.waitForFunction('globalThis.measureConnecting');
      const settings = JSON.stringify(world.settings);
      world.faults.add({ door: 'lan', lose: 'request' });
      await page.evaluate(`moveIn(${settings}, '13800138001', 'pc-studio')`);
      world.faults.add({ door: 'server', delayMs: 100 });
      const took = { ours: [] as number[], bare: [] as number[] };
      for (let round = 0; round < size(15, 2); round++) {
        const measured = await page.evaluate(`measureConnecting(${settings})`);
        const { ours, bare } = measured as Awaited<ReturnType<typeof connectPage.measureConnecting>>;
        took.ours.push(ours);
        took.bare.push(bare);
      }
      report({ figure: 'milliseconds to "connected"', ours: middle(took.ours), peer: middle(took.bare), goal: 1.3 });
    } finally {
      await browser.close();
      await stop();
      await modules.stop();
    }
  },
};
