// From a tap on a session to its rows, while the computer says nothing. Beside it the reading and proving of the same saved record.
import type { openPage } from '../tests/browser/pages/open-page';
import { serveModules } from '../tests/browser/serve-modules';
import { middle } from '../tests/middle';
import type { Benchmark } from './benchmark';
import { launchBrowser, slowDown } from './browser';

export const benchmark: Benchmark = {
  about: 'opening a session that was read before, in a slow browser, beside reading its saved record',
  heavy: true,
  async run({ size, report }) {
    const modules = await serveModules(['zustand', 'zustand/vanilla']);
    const browser = await launchBrowser();
    try {
      // Each time in a fresh page: nobody opens a hundred sessions in a row, and by then the browser has optimised everything.
      const measure = async (messages: number) => {
        const page = await browser.newPage();
        await page.goto(`${modules.url}/tests/browser/pages/open-page.html`);
        await page.waitForFunction('globalThis.measureOpening');
        const bytes = await page.evaluate(`keepSessions(${messages}, ${size(14, 2)}).then((kept) => (globalThis.kept = kept).bytes)`);
        await slowDown(page);
        const took = await page.evaluate('measureOpening(kept)');
        await page.close();
        return { ...(took as Awaited<ReturnType<typeof openPage.measureOpening>>), bytes: Number(bytes) };
      };
      for (const messages of [50, 200]) {
        const pages: Awaited<ReturnType<typeof measure>>[] = [];
        for (let turn = 0; turn < size(7, 1); turn++) pages.push(await measure(messages));
        // What other programs take from the machine differs from page to page: the best time of each round counts.
        const best = (side: 'open' | 'read') =>
          middle((pages[0]?.[side] ?? []).map((_, round) => Math.min(...pages.map((page) => page[side][round] ?? Infinity))));
        const what = `${messages} messages, ${Math.round((pages[0]?.bytes ?? 0) / 1000)} KB`;
        // Besides the reading there is one change of the store. It takes the same few milliseconds whatever the session's length, so only
        // beside a long one it has to be small; what people wait for is the sum.
        report({ figure: `milliseconds to the rows of ${what}`, ours: best('open'), goal: 30 });
        report({ figure: 'the same, beside the reading', ours: best('open'), peer: best('read'), ...(messages === 200 && { goal: 2 }) });
      }
    } finally {
      await browser.close();
      await modules.stop();
    }
  },
};
