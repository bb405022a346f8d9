// How long a user looks at nothing of their own after opening the app: until saved data stands on screen, while no service
// answers. Beside it an app of the same framework that shows one word.
import { execFileSync } from 'node:child_process';
import { mkdirSync, mkdtempSync, readFileSync, rmSync, statSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import type { BrowserContext } from 'playwright-core';
import { startSandbox, type Sandbox } from '../sandbox/main';
import { middle } from '../tests/middle';
import type { Benchmark } from './benchmark';
import { launchBrowser, slowDown } from './browser';

const emptyApp = {
  'package.json': '{ "name": "empty", "main": "expo-router/entry" }',
  'app.json':
    '{ "expo": { "name": "Empty", "slug": "empty", "web": { "output": "single" }, "plugins": [["expo-router", { "root": "./screens" }]] } }',
  'metro.config.cjs': `const config = require('expo/metro-config').getDefaultConfig(__dirname);
    module.exports = { ...config, watchFolders: [require('node:fs').realpathSync('node_modules')] };`,
  'screens/index.js': "import { Text } from 'react-native';\nexport default () => <Text>Hello</Text>;",
};

/** Builds the app in a folder for the browser. */
function build(folder: string, output: string, settings: Readonly<Record<string, string>> = {}): string {
  const command = ['expo', 'export', '--platform', 'web', '--output-dir', output];
  execFileSync('npx', command, { cwd: folder, stdio: 'ignore', env: { ...process.env, CI: '1', ...settings } });
  return output;
}

function writeEmptyApp(folder: string): string {
  mkdirSync(join(folder, 'screens'), { recursive: true });
  for (const [name, text] of Object.entries(emptyApp)) writeFileSync(join(folder, name), text);
  symlinkSync(resolve('node_modules'), join(folder, 'node_modules'));
  return folder;
}

/** What the page itself asks for. */
const scriptKilobytes = (folder: string) =>
  Array.from(readFileSync(join(folder, 'index.html'), 'utf8').matchAll(/src="(\/_expo\/[^"]+)"/g)).reduce(
    (sum, [, file = '']) => sum + statSync(join(folder, file)).size / 1000,
    0,
  );

/** Opens the page on a slow machine and without a cache. Answers when `text` is drawn, in milliseconds. */
async function timeToText(context: BrowserContext, url: string, text: string): Promise<number> {
  const page = await context.newPage();
  const devtools = await slowDown(page);
  await devtools.send('Network.enable');
  await devtools.send('Network.setCacheDisabled', { cacheDisabled: true });
  await page.addInitScript((wanted) => {
    const shown = new Promise<number>((resolve) => {
      const observer = new MutationObserver(() => {
        if (document.querySelector('#root')?.textContent.includes(wanted) !== true) return;
        observer.disconnect();
        requestAnimationFrame(() => setTimeout(() => resolve(performance.now()), 0));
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
  about: 'opening the app until saved data stands on screen, in a slow browser, beside an empty app of the same framework',
  heavy: true,
  async run({ size, report }) {
    const folder = mkdtempSync(join(tmpdir(), 'start-'));
    const ours = build('.', join(folder, 'ours'));
    // The bundler keeps what it has built in the system's folder, and would take one app's screens for another's.
    const empty = build(writeEmptyApp(join(folder, 'app')), join(folder, 'empty'), { TMPDIR: folder });
    report({ figure: 'kilobytes of script before the first screen', ours: scriptKilobytes(ours), peer: scriptKilobytes(empty) });

    const browser = await launchBrowser();
    const sandboxes = [await startSandbox({ app: ours, seed: 1 }), await startSandbox({ app: empty })] as const;
    try {
      const context = await browser.newContext({ viewport: { width: 390, height: 844 }, locale: 'zh-CN' });
      await signIn(context, sandboxes[0]);
      sandboxes[0].world.faults.add({ silent: true });
      const times = { ours: [] as number[], empty: [] as number[] };
      for (let round = 0; round < size(9, 1); round++) {
        times.ours.push(await timeToText(context, `${sandboxes[0].url}/profile`, '林晓禾'));
        times.empty.push(await timeToText(context, sandboxes[1].url, 'Hello'));
      }
      report({ figure: 'milliseconds to the first saved data', ours: middle(times.ours), peer: middle(times.empty), goal: 1.4 });
    } finally {
      await browser.close();
      for (const sandbox of sandboxes) await sandbox.stop();
      rmSync(folder, { recursive: true });
    }
  },
};
