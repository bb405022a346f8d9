// How long a user waits after opening the app until saved data stands on the screen, on a line of 100 ms, in a slow browser, while no
// service answers. Beside it the same page of the same app with fixed data and no core.
import { mkdtempSync, readFileSync, rmSync, statSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Browser, BrowserContext } from 'playwright-core';
import { startSandbox, type Sandbox } from '../sandbox/main';
import { middle } from '../tests/middle';
import type { Benchmark } from './benchmark';
import { buildApp, launchBrowser, phoneScreen, slowDown } from './browser';

/** What the page itself asks for. */
const scriptKilobytes = (folder: string) =>
  Array.from(readFileSync(join(folder, 'index.html'), 'utf8').matchAll(/src="(\/_expo\/[^"]+)"/g)).reduce(
    (sum, [, file = '']) => sum + statSync(join(folder, file)).size / 1000,
    0,
  );

interface Mark {
  readonly name: string;
  /** What the page's main thread has worked up to here, in microseconds. What other programs take from the machine does not count. */
  readonly tts: number;
}

/** Opens the app without a cache. Answers how long its page works until `text` is there, in milliseconds. */
export const workUntilText = async (...place: Parameters<typeof workOfStart>): Promise<number> => (await workOfStart(...place)).text;

const LATENCY_MS = 100;

/** The same, and until a finger would be answered; `wait`: what has passed on the clock until the frame that shows the text. */
export async function workOfStart(browser: Browser, context: BrowserContext, url: string, text: string, { isSlow = false } = {}) {
  const page = await context.newPage();
  const devtools = isSlow ? await slowDown(page) : await context.newCDPSession(page);
  await devtools.send('Network.enable');
  const line = { offline: false, latency: isSlow ? LATENCY_MS : 0, downloadThroughput: -1, uploadThroughput: -1 };
  await devtools.send('Network.emulateNetworkConditions', line);
  await devtools.send('Network.setCacheDisabled', { cacheDisabled: true });
  await page.addInitScript((wanted) => {
    // A frame within the page begins when the page already stands.
    if (parent !== window) return;
    performance.mark('began');
    const found = new Promise<number>((resolve, reject) => {
      setTimeout(reject, 30_000, new Error(`"${wanted}" never came`));
      const observer = new MutationObserver(() => {
        const texts = document.evaluate(`//*[@id="root"]//*[text()="${wanted}"]`, document);
        if (texts.iterateNext() === null) return;
        observer.disconnect();
        performance.mark('found');
        requestAnimationFrame(() => {
          setTimeout(() => {
            performance.mark('free');
            resolve(performance.now());
          });
        });
      });
      observer.observe(document, { childList: true, subtree: true, characterData: true });
    });
    Object.assign(globalThis, { found });
  }, text);
  await browser.startTracing(page, { categories: ['blink.user_timing'] });
  await page.goto(url, { waitUntil: 'commit' });
  // Asked without the driver's own script, which would run while the app starts.
  const { exceptionDetails, result } = await devtools.send('Runtime.evaluate', { expression: 'found', awaitPromise: true });
  if (exceptionDetails !== undefined) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
  const { traceEvents } = JSON.parse((await browser.stopTracing()).toString()) as { readonly traceEvents: readonly Mark[] };
  await page.close();
  const workUntil = (mark: string) => traceEvents.findLast(({ name }) => name === mark)?.tts ?? NaN;
  const since = (mark: string) => (workUntil(mark) - workUntil('began')) / 1000;
  return { text: since('found'), press: since('free'), wait: Number(result.value) };
}

export async function signIn(context: BrowserContext, { url, world }: Sandbox): Promise<void> {
  const page = await context.newPage();
  const [person] = world.account.people;
  await page.goto(url);
  await page.getByLabel('手机号').fill(person?.phone ?? '');
  await page.getByLabel('密码', { exact: true }).fill(person?.password ?? '');
  await page.getByRole('checkbox').click();
  await page.getByRole('button', { name: '登录', exact: true }).click();
  await page.getByText('晓禾的工作电脑').click();
  await page.getByRole('heading', { name: '选择要连接的电脑' }).waitFor({ state: 'hidden' });
  await page.close();
}

type Start = Awaited<ReturnType<typeof workOfStart>>;

export const benchmark: Benchmark = {
  about: 'how long one waits until saved data stands on screen, beside the same page with fixed data',
  heavy: true,
  async run({ size, report }) {
    const folder = mkdtempSync(join(tmpdir(), 'start-'));
    const ours = buildApp(join(folder, 'ours'));
    const fixed = buildApp(join(folder, 'fixed'), { EXPO_OVERRIDE_METRO_CONFIG: 'bench/fixed-page/metro.config.cjs' });
    report({ figure: 'kilobytes of script before the first screen', ours: scriptKilobytes(ours), goal: 2500 });

    const browser = await launchBrowser();
    const sandboxes = [await startSandbox({ app: ours, seed: 1 }), await startSandbox({ app: fixed })] as const;
    try {
      const context = await browser.newContext(phoneScreen);
      await signIn(context, sandboxes[0]);
      sandboxes[0].world.faults.add({ silent: true });
      const starts = { ours: [] as Start[], fixed: [] as Start[] };
      const open = (url: string, text: string) => workOfStart(browser, context, url, text, { isSlow: true });
      for (let round = 0; round < size(40, 1); round++) {
        starts.ours.push(await open(sandboxes[0].url, 'lantern-shop'));
        starts.fixed.push(await open(sandboxes[1].url, 'orvo'));
      }
      const compare = (what: keyof Start) => ({
        ours: middle(starts.ours.map((start) => start[what])),
        peer: middle(starts.fixed.map((start) => start[what])),
      });
      report({ figure: 'milliseconds from the address to the first saved data', ...compare('wait'), goal: 1.15 });
      report({ figure: 'milliseconds of work until then', ...compare('text') });
    } finally {
      await browser.close();
      for (const sandbox of sandboxes) await sandbox.stop();
      rmSync(folder, { recursive: true });
    }
  },
};
