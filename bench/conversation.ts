// What a long conversation costs in the browser of a slow phone, beside the last screen of the same rows in a plain scroller
// without any list: less is not possible with these rows.
import MarkdownIt, { type MarkdownIt as Parser } from 'markdown-it';
import type { Browser } from 'playwright-core';
import { NO_MARKDOWN, readMarkdown } from '../src/components/rich-text/read-markdown';
import { buildScript } from '../tests/conversation/build-script';
import { createWriter } from '../tests/conversation/generate-rows';
import type { ConversationPage } from '../tests/conversation/page';
import { middle } from '../tests/middle';
import type { Benchmark } from './benchmark';
import { launchBrowser, slowDown } from './browser';

declare const conversation: ConversationPage;

const LONG = 50_000;

interface Place {
  readonly rows: number;
  /** Characters of the last answer; 0 for one like the others. */
  readonly last?: number;
  /** Without a list. */
  readonly plain?: boolean;
}

async function open(browser: Browser, script: string, { rows, last = 0, plain = false }: Place) {
  const page = await browser.newPage({ viewport: { width: 412, height: 800 } });
  await page.setContent('<!doctype html><style>* { overflow-anchor: none } body { margin: 0 }</style>');
  await page.addScriptTag({ content: script });
  const devtools = await slowDown(page);
  await devtools.send('Performance.enable', { timeDomain: 'threadTicks' });
  const metric = async (wanted: string) => {
    const { metrics } = await devtools.send('Performance.getMetrics');
    return metrics.find(({ name }) => name === wanted)?.value ?? 0;
  };
  await page.evaluate(
    ([count = 0, length = 0]) => {
      conversation.prepare(count, length);
    },
    [rows, last],
  );
  /** Until the newest row stands where it stays. */
  const opened = await page.evaluate(async (isPlain) => {
    const start = performance.now();
    conversation.open(isPlain);
    let stands = 0;
    let place = '';
    for (let now = start; now < Math.max(start + 1500, stands + 700); now = performance.now()) {
      await new Promise(requestAnimationFrame);
      const last = Array.from(document.querySelectorAll('#root [dir=auto]')).at(-1)?.getBoundingClientRect().bottom;
      if (String(last) !== place) stands = performance.now();
      place = String(last);
    }
    return stands - start;
  }, plain);
  return { page, devtools, metric, opened, cpu: async () => (await metric('TaskDuration')) * 1000 };
}

/** Characters that the parser reads while an answer grows, and the longest time for one piece. */
function parserWork(pieces: number) {
  const text = createWriter(7).answer(LONG);
  // oxlint-disable-next-line typescript/unbound-method
  const { parse } = MarkdownIt.prototype;
  let read = 0;
  MarkdownIt.prototype.parse = function count(this: Parser, source, ...rest) {
    read += source.length;
    return parse.call(this, source, ...rest);
  };
  const rounds = Array.from({ length: 5 }, () => {
    let known = NO_MARKDOWN;
    return Array.from({ length: pieces }, (_, piece) => {
      const start = performance.now();
      known = readMarkdown(text.slice(0, Math.ceil(((piece + 1) * text.length) / pieces)), '', piece + 1 < pieces, known);
      return performance.now() - start;
    });
  });
  MarkdownIt.prototype.parse = parse;
  // What other programs take from the machine differs from round to round: the best of each piece counts.
  const longest = Math.max(...Array.from({ length: pieces }, (_, piece) => Math.min(...rounds.map((round) => round[piece] ?? Infinity))));
  return { times: read / rounds.length / text.length, longest };
}

export const benchmark: Benchmark = {
  about: 'a conversation of 3,000 rows in a slow browser, beside its last screen without a list',
  heavy: true,
  async run({ size, report }) {
    const parser = parserWork(500);
    report({ figure: 'parser work for an answer of 50 KB in 500 pieces, times its text', ours: parser.times, goal: 4 });
    report({ figure: 'longest piece of it, milliseconds', ours: parser.longest, goal: 2 });

    const script = await buildScript('tests/conversation/page.tsx');
    const browser = await launchBrowser();
    try {
      const rows = size(3000, 100);
      const times = { floor: [] as number[], list: [] as number[], long: [] as number[] };
      for (let round = 0; round < size(7, 1); round++) {
        for (const [name, place] of Object.entries({ floor: { rows, plain: true }, list: { rows }, long: { rows, last: LONG } })) {
          const { page, opened } = await open(browser, script, place);
          times[name as keyof typeof times].push(opened);
          await page.close();
        }
      }
      const floor = middle(times.floor);
      report({ figure: 'milliseconds until 3,000 rows stand', ours: middle(times.list), peer: floor, goal: 1.4 });
      report({ figure: 'the same behind an answer of 50 KB', ours: middle(times.long), peer: floor, goal: 1.4 });

      // Before the long wait: a browser that has worked for minutes loses more.
      const { page } = await open(browser, script, { rows });
      await page.evaluate(() => {
        conversation.watch(true);
      });
      await page.mouse.move(200, 400);
      for (let done = 0; done < size(20_000, 1000); done += 80) {
        await page.mouse.wheel(0, -80);
        await page.waitForTimeout(14);
      }
      const up = await page.evaluate(() => conversation.seen());
      report({ figure: 'frames lost while scrolling up 20,000 points', ours: up?.lost ?? NaN, goal: 12 });
      report({ figure: 'frames without any text meanwhile', ours: up?.blank ?? NaN, goal: 0 });
      report({ figure: 'frames that went backward', ours: up?.backward ?? NaN, goal: 0 });
      await page.close();

      const pieces = size(1000, 20);
      const stream = async (place: Place) => {
        const { page, devtools, metric, cpu } = await open(browser, script, place);
        const fifths: number[] = [];
        await page.evaluate((count) => {
          conversation.watch(false);
          void conversation.stream(50_000, count, 100);
        }, pieces);
        for (let fifth = 0, before = await cpu(); fifth < 5; fifth++) {
          await page.waitForTimeout((pieces / 5) * 100);
          const now = await cpu();
          fifths.push(((now - before) * 5) / pieces);
          before = now;
        }
        const seen = await page.evaluate(() => conversation.seen());
        await devtools.send('HeapProfiler.collectGarbage');
        const nodes = await page.evaluate(() => document.querySelectorAll('*').length);
        const heap = (await metric('JSHeapUsedSize')) / 1e6;
        await page.close();
        const [first = 0, , , , last = 0] = fifths;
        return { ...seen, first, last, nodes, heap, each: fifths.reduce((sum, ms) => sum + ms, 0) / 5 };
      };
      const list = await stream({ rows });
      const plain = await stream({ rows, plain: true });
      report({ figure: 'milliseconds of work for a piece of an answer', ours: list.each, peer: plain.each, goal: 1.3 });
      report({ figure: 'the same in the last fifth, beside the first', ours: list.last, peer: list.first, goal: 1.2 });
      // How many frames a busy machine lets through is no matter of ours.
      const drawn = ({ lost = 0 }) => (pieces * 100 * 60) / 1000 - lost;
      report({ figure: 'frames drawn meanwhile', ours: drawn(list), peer: drawn(plain), goal: 0.998, atLeast: true });
      report({ figure: 'tasks over 50 ms meanwhile', ours: list.long ?? NaN, peer: plain.long ?? NaN, goal: 1 });
      report({ figure: 'elements after it', ours: list.nodes, goal: 500 });
      report({ figure: 'megabytes of heap after it', ours: list.heap, goal: 12 });
    } finally {
      await browser.close();
    }
  },
};
