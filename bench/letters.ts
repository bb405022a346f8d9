// How long it takes until the newest of long letters can be read, beside a plain list of the same texts.
import { buildScript } from '../tests/conversation/build-script';
import type { LettersPage } from '../tests/conversation/letters-page';
import { middle } from '../tests/middle';
import type { Benchmark } from './benchmark';
import { launchBrowser, slowDown } from './browser';

declare const letters: LettersPage;

export const benchmark: Benchmark = {
  about: 'a conversation of 40 letters of 15 kB in a slow browser, beside a plain list of the same texts',
  heavy: true,
  async run({ size, report }) {
    const script = await buildScript('tests/conversation/letters-page.tsx');
    const browser = await launchBrowser();
    try {
      const page = await browser.newPage({ viewport: { width: 390, height: 800 } });
      await page.setContent('<!doctype html><style>body { margin: 0 }</style>');
      await page.addScriptTag({ content: script });
      await slowDown(page);
      const open = (plain: boolean) => page.evaluate((isPlain) => letters.open(40, 15_000, isPlain), plain);
      const times = { ours: [] as number[], plain: [] as number[] };
      for (let round = 0; round <= size(9, 1); round++) {
        const [ours, plain] = [await open(false), await open(true)];
        // The first round warms up.
        if (round === 0) continue;
        times.ours.push(ours);
        times.plain.push(plain);
      }
      report({ figure: 'milliseconds until the newest letter stands there', ours: middle(times.ours), peer: middle(times.plain), goal: 1 });
    } finally {
      await browser.close();
    }
  },
};
