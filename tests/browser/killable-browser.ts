import { spawn } from 'node:child_process';
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { chromium, type Page } from 'playwright-core';
import { createSeededRandom } from '../../lib/random';
import { browserPath } from './browser-path';

export interface KillableBrowser {
  readonly page: Page;
  /** Ends it as a phone's system does: at once, whatever it is writing. */
  kill(): Promise<void>;
}

/**
 * Starts a browser of its own, which finds in its profile folder what an earlier one has left there.
 *
 * Kill once per folder. Chromium goes on writing behind a record that the kill has torn, and at the start after the next one
 * takes that for damage and empties all of IndexedDB: about one in thirty times when it is killed while it writes without pause.
 */
async function startKillableBrowser(profile: string): Promise<KillableBrowser> {
  const portFile = join(profile, 'DevToolsActivePort');
  rmSync(portFile, { force: true });
  const flags = ['--headless=new', '--no-sandbox', '--disable-gpu', '--no-first-run', '--disable-background-networking'];
  const child = spawn(
    await browserPath(),
    [...flags, '--disable-component-update', `--user-data-dir=${profile}`, '--remote-debugging-port=0', 'about:blank'],
    { detached: true, stdio: 'ignore' },
  );
  const gone = new Promise((resolve) => child.once('exit', resolve));
  const { pid } = child;
  if (pid === undefined) throw new Error('The browser did not start.');
  let port = '';
  while (port === '') {
    if (child.exitCode !== null) throw new Error(`The browser ended by itself with ${child.exitCode}.`);
    await pause(20);
    if (existsSync(portFile)) port = /^(\d+)\n/.exec(readFileSync(portFile, 'utf8'))?.[1] ?? '';
  }
  const browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`);
  const [context] = browser.contexts();
  if (context === undefined) throw new Error('The browser has no window.');
  return {
    page: await context.newPage(),
    async kill() {
      if (child.exitCode === null && child.signalCode === null) process.kill(-pid, 'SIGKILL');
      await gone;
      await browser.close().catch(() => undefined);
    },
  };
}

/** More of them find rarer moments: KILLS=50. */
export const kills = Number(process.env['KILLS'] ?? 2);

/** Waits until the moment of a kill, which is the same in every run. */
export const awaitKill = (kill: number, longestMs: number) => pause(createSeededRandom(kill)() * longestMs);

/** Opens a page in a browser of its own each time it is asked, always on the same fresh profile, and leaves nothing behind. */
export async function withProfile<T>(url: string, work: (openPage: () => Promise<KillableBrowser>) => Promise<T>): Promise<T> {
  const folder = resolve('node_modules/.cache');
  mkdirSync(folder, { recursive: true });
  const profile = mkdtempSync(join(folder, 'profile-'));
  const opened: KillableBrowser[] = [];
  try {
    return await work(async () => {
      const browser = await startKillableBrowser(profile);
      opened.push(browser);
      await browser.page.goto(url);
      return browser;
    });
  } finally {
    for (const browser of opened) await browser.kill();
    rmSync(profile, { recursive: true, force: true, maxRetries: 5 });
  }
}
