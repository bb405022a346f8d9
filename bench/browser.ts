// The browser that benchmarks measure in.
import { execFileSync } from 'node:child_process';
import { chromium, type Browser, type CDPSession, type Page } from 'playwright-core';
import { browserPath } from '../tests/browser/browser-path';

/** The app as it stands, in `output`. */
export function buildApp(output: string, settings: Readonly<Record<string, string>> = {}): string {
  const command = ['expo', 'export', '--platform', 'web', '--output-dir', output];
  execFileSync('npx', command, { stdio: 'ignore', env: { ...process.env, CI: '1', ...settings } });
  return output;
}

/** What a page is opened with to be a phone's. */
export const phoneScreen = { viewport: { width: 390, height: 844 }, locale: 'zh-CN' } as const;

export const launchBrowser = async (): Promise<Browser> =>
  chromium.launch({ executablePath: await browserPath(), args: ['--disable-gpu'] });

/** From now on the page works four times slower, as on a phone. Answers the way to its developer tools. */
export async function slowDown(page: Page): Promise<CDPSession> {
  const devtools = await page.context().newCDPSession(page);
  await devtools.send('Emulation.setCPUThrottlingRate', { rate: 4 });
  return devtools;
}
