// What a key costs in the composer: the script that it runs, saving included, beside a bare input of the same framework on the
// same page; and how long it can hold up a slow phone while pictures lie in the draft.
import type { CDPSession, Page } from 'playwright-core';
import { serveGallery } from '../tests/browser/serve-gallery';
import type { Benchmark } from './benchmark';
import { launchBrowser, phoneScreen, slowDown } from './browser';

const paragraph = `${'读一读 and answer. '.repeat(36)}[茶](orvo-app://tea-timer)\n`;

const scriptTime = async (devtools: CDPSession) => {
  const { metrics } = await devtools.send('Performance.getMetrics');
  return (metrics.find(({ name }) => name === 'ScriptDuration')?.value ?? 0) * 1000;
};

interface TraceEvent {
  readonly name: string;
  readonly ts: number;
  readonly dur?: number;
  /** Of this, what the thread itself has worked. */
  readonly tdur?: number;
  readonly args: { readonly data?: { readonly type?: string } };
}

interface Typed {
  /** Milliseconds a key. */
  readonly script: number;
  /** How long each key has held up the page. */
  readonly tasks: readonly number[];
}

/** Types as a quick writer does. */
async function type(page: Page, devtools: CDPSession, label: string, keys: number): Promise<Typed> {
  await page.getByLabel(label, { exact: true }).focus();
  await page.keyboard.press('Control+End');
  for (let key = 0; key < 5; key++) await page.keyboard.press('a');
  await page.waitForTimeout(300);
  const trace: TraceEvent[] = [];
  const collect = ({ value }: { value: object[] }) => {
    trace.push(...(value as TraceEvent[]));
  };
  devtools.on('Tracing.dataCollected', collect);
  const includedCategories = ['devtools.timeline', 'disabled-by-default-devtools.timeline'];
  await devtools.send('Tracing.start', { traceConfig: { includedCategories } });
  const before = await scriptTime(devtools);
  for (let key = 0; key < keys; key++) {
    await page.keyboard.press('abcdefg '[key % 8] ?? 'a');
    await page.waitForTimeout(60);
  }
  await page.waitForTimeout(300);
  const script = (await scriptTime(devtools)) - before;
  const complete = new Promise((resolve) => devtools.once('Tracing.tracingComplete', resolve));
  await devtools.send('Tracing.end');
  await complete;
  devtools.off('Tracing.dataCollected', collect);

  const tasks = trace.filter(({ name }) => name === 'RunTask');
  const presses = trace.filter(({ name, args }) => name === 'EventDispatch' && args.data?.type === 'keypress');
  const taskOf = ({ ts }: TraceEvent) => tasks.find((task) => task.ts <= ts && ts <= task.ts + (task.dur ?? 0));
  return { script: script / keys, tasks: presses.sort((a, b) => a.ts - b.ts).map((press) => (taskOf(press)?.tdur ?? 0) / 1000) };
}

export const benchmark: Benchmark = {
  about: 'typing in the composer, beside a bare input of the same framework',
  heavy: true,
  async run({ size, report }) {
    const gallery = await serveGallery('production');
    const browser = await launchBrowser();
    try {
      const page = await browser.newPage(phoneScreen);
      const devtools = await page.context().newCDPSession(page);
      await devtools.send('Performance.enable');
      await gallery.show(page, 'composer');

      /**
       * Both in turn, several times. What other programs take from the machine differs from round to round, what a key costs does
       * not: so the best of each counts.
       */
      const compare = async (figure: string, goal = 2) => {
        const rounds = { ours: [] as Typed[], peer: [] as Typed[] };
        const keys = size(30, 5);
        for (let round = 0; round < size(7, 1); round++) {
          rounds.peer.push(await type(page, devtools, 'bare', keys));
          rounds.ours.push(await type(page, devtools, '消息输入框', keys));
        }
        const script = (typed: readonly Typed[]) => Math.min(...typed.map((round) => round.script));
        const longest = (typed: readonly Typed[]) =>
          Math.max(...Array.from({ length: keys }, (_, key) => Math.min(...typed.map(({ tasks }) => tasks[key] ?? Infinity))));
        const { ours, peer } = rounds;
        report({ figure: `script milliseconds a key, ${figure}`, ours: script(ours), peer: script(peer), goal });
        // What people feel: in a frame of 16 ms there has to be room for it.
        report({ figure: `milliseconds of the longest task at a key, ${figure}`, ours: longest(ours), goal: 16 });
      };
      await compare('a short text');
      for (const label of ['bare', '消息输入框']) {
        await page.getByLabel(label, { exact: true }).focus();
        await page.keyboard.insertText(paragraph.repeat(50));
      }
      // Each key also keeps 50 names in their places.
      await compare('32 kB with 50 apps', 3);

      await gallery.show(page, 'composer');
      await page.getByText('home:/two').click();
      await page.getByText('pictures').click();
      await page.getByText('p3.png').waitFor();
      await slowDown(page);
      await compare('four pictures, four times slower');
    } finally {
      await browser.close();
      await gallery.stop();
    }
  },
};
