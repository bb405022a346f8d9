// How long a user looks at nothing of their own after opening the app: until saved data stands on screen, while no service
// answers. Beside it the same page of the same app with fixed data and no core.
import { execFileSync } from 'node:child_process';
import { mkdtempSync, readFileSync, rmSync, statSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { BrowserContext } from 'playwright-core';
import { startSandbox, type Sandbox } from '../sandbox/main';
import { middle } from '../tests/middle';
import type { Benchmark } from './benchmark';
import { launchBrowser, slowDown } from './browser';

function build(output: string, settings: Readonly<Record<string, string>> = {}): string {
  const command = ['expo', 'export', '--platform', 'web', '--output-dir', output];
  execFileSync('npx', command, { stdio: 'ignore', env: { ...process.env, CI: '1', ...settings } });
  return output;
}

/** What the page itself asks for. */
const scriptKilobytes = (folder: string) =>
  Array.from(readFileSync(join(folder, 'index.html'), 'utf8').matchAll(/src="(\/_expo\/[^"]+)"/g)).reduce(
    (sum, [, file = '']) => sum + statSync(join(folder, file)).size / 1000,
    0,
  );

/** Opens the app on a slow machine and without a cache. Answers the time of the frame that first shows `text`, in milliseconds. */
async function timeToText(context: BrowserContext, url: string, text: string): Promise<number> {
  const page = await context.newPage();
  const devtools = await slowDown(page);
  await devtools.send('Network.enable');
  await devtools.send('Network.setCacheDisabled', { cacheDisabled: true });
  await page.addInitScript((wanted) => {
    const shown = new Promise<number>((resolve) => {
      new PerformanceObserver((list) => {
        for (const { renderTime } of list.getEntries() as (PerformanceEntry & { renderTime: number })[]) resolve(renderTime);
      }).observe({ type: 'element' });
      const observer = new MutationObserver(() => {
        const texts = document.evaluate(`//*[@id="root"]//*[text()="${wanted}"]`, document);
        const element = texts.iterateNext() as Element | null;
        if (element === null) return;
        observer.disconnect();
        element.setAttribute('elementtiming', 'saved');
      });
      observer.observe(document, { childList: true, subtree: true, characterData: true });
    });
    Object.assign(globalThis, { shown });
  }, text);
  await page.goto(url, { waitUntil: 'commit' });
  // Asked without the driver's own script, which would run while the app starts.
  const { result } = await devtools.send('Runtime.evaluate', { expression: 'shown', awaitPromise: true });
  await page.close();
  return Number(result.value);
}

async function signIn(context: BrowserContext, { url, world }: Sandbox): Promise<void> {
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

export const benchmark: Benchmark = {
  about: 'opening the app until saved data stands on screen, in a slow browser, beside the same page with fixed data',
  heavy: true,
  async run({ size, report }) {
    const folder = mkdtempSync(join(tmpdir(), 'start-'));
    const ours = build(join(folder, 'ours'));
    const fixed = build(join(folder, 'fixed'), { EXPO_OVERRIDE_METRO_CONFIG: 'bench/fixed-page/metro.config.cjs' });
    report({ figure: 'kilobytes of script before the first screen', ours: scriptKilobytes(ours), goal: 2500 });

    const browser = await launchBrowser();
    const sandboxes = [await startSandbox({ app: ours, seed: 1 }), await startSandbox({ app: fixed })] as const;
    try {
      const context = await browser.newContext({ viewport: { width: 390, height: 844 }, locale: 'zh-CN' });
      await signIn(context, sandboxes[0]);
      sandboxes[0].world.faults.add({ silent: true });
      const times = { ours: [] as number[], fixed: [] as number[] };
      for (let round = 0; round < size(15, 1); round++) {
        times.ours.push(await timeToText(context, sandboxes[0].url, 'lantern-shop'));
        times.fixed.push(await timeToText(context, sandboxes[1].url, 'orvo'));
      }
      report({ figure: 'milliseconds to the first saved data', ours: middle(times.ours), peer: middle(times.fixed), goal: 1.1 });
    } finally {
      await browser.close();
      for (const sandbox of sandboxes) await sandbox.stop();
      rmSync(folder, { recursive: true });
    }
  },
};
