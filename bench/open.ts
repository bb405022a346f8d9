// From a tap on a session to its rows, while the computer says nothing. Beside it the reading and proving of the same saved record.
import type { openPage } from '../tests/browser/open-page';
import { serveModules } from '../tests/browser/serve-modules';
import type { Benchmark } from './benchmark';
import { launchBrowser, slowDown } from './browser';

export const benchmark: Benchmark = {
  about: 'opening a session that was read before, in a slow browser, beside reading its saved record',
  heavy: true,
  async run({ size, report }) {
    const modules = await serveModules(['zustand', 'zustand/vanilla']);
    const browser = await launchBrowser();
    try {
      const page = await browser.newPage();
      await page.goto(`${modules.url}/tests/browser/open-page.html`);
      await page.waitForFunction('globalThis.measureOpening');
      await slowDown(page);
      for (const messages of [50, 200]) {
        const measured = await page.evaluate(`measureOpening(${messages}, ${size(15, 2)})`);
        const { open, read, bytes } = measured as Awaited<ReturnType<typeof openPage.measureOpening>>;
        const what = `${messages} messages, ${Math.round(bytes / 1000)} KB`;
        report({ figure: `milliseconds to the rows of ${what}`, ours: open, peer: read, goal: 1.5 });
        report({ figure: `the same, ${what}`, ours: open, goal: 100 });
      }
    } finally {
      await browser.close();
      await modules.stop();
    }
  },
};
