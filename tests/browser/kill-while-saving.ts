import { equal, ok } from 'node:assert/strict';
import { mkdtempSync, rmSync } from 'node:fs';
import { resolve } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { startKillableBrowser, type KillableBrowser } from './killable-browser';
import type { savingPage } from './saving-page';
import { serveModules } from './serve-modules';

/** Opens pages that save, each in a browser of its own on one profile. */
async function withSavingPages<T>(work: (openPage: () => Promise<KillableBrowser>) => Promise<T>): Promise<T> {
  const profile = mkdtempSync(resolve('node_modules/.cache/profile-'));
  const modules = await serveModules();
  const opened: KillableBrowser[] = [];
  try {
    return await work(async () => {
      const browser = await startKillableBrowser(profile);
      opened.push(browser);
      await browser.page.goto(`${modules.url}/tests/browser/saving-page.html`);
      return browser;
    });
  } finally {
    for (const browser of opened) await browser.kill();
    await modules.stop();
    rmSync(profile, { recursive: true, force: true, maxRetries: 5 });
  }
}

/** Answers what a real browser's store breaks of the contract of saved state. */
export const keepContractInBrowser = () =>
  withSavingPages(async (openPage) => {
    const { page } = await openPage();
    return (await page.evaluate('keepContract()')) as Awaited<ReturnType<typeof savingPage.keepContract>>;
  });

/**
 * Kills a real browser again and again while it saves checkpoints and prompts. What was confirmed before must be there after,
 * and a checkpoint must be whole. Answers how many saves were confirmed in all.
 */
export const killWhileSaving = (kills: number) =>
  withSavingPages(async (openPage) => {
    let { page, kill } = await openPage();
    let next = 1;
    let count = 0;
    for (let turn = 0; turn < kills; turn++) {
      const confirmed = { checkpoint: 0, prompt: 0 };
      await page.exposeFunction('confirmSaved', (what: keyof typeof confirmed, number: number) => {
        confirmed[what] = number;
        count++;
      });
      page.evaluate(`saveForEver(${next})`).catch(() => undefined);
      while (confirmed.checkpoint === 0 || confirmed.prompt === 0) await pause(5);
      await pause(Math.random() * 200);
      await kill();
      ({ page, kill } = await openPage());
      const { checkpoint, prompts } = (await page.evaluate('readBack()')) as Awaited<ReturnType<typeof savingPage.readBack>>;
      equal(checkpoint.length, 3);
      ok(
        checkpoint.every((number) => number === checkpoint[0] && number >= confirmed.checkpoint),
        `The checkpoint holds ${checkpoint.join()} after ${confirmed.checkpoint} was confirmed.`,
      );
      const latest = Array.from({ length: 20 }, (_, back) => confirmed.prompt - back).filter((number) => number >= next);
      const lost = latest.filter((number) => !prompts.includes(number));
      equal(lost.join(), '', 'These prompts were saved and are lost.');
      next = Math.max(...checkpoint, ...prompts) + 1;
    }
    return count;
  });
