import { equal, ok } from 'node:assert/strict';
import { mkdtempSync, rmSync } from 'node:fs';
import { resolve } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { startKillableBrowser } from './killable-browser';
import type { savingPage } from './saving-page';
import { serveModules } from './serve-modules';

/**
 * Kills a real browser again and again while it saves checkpoints and prompts. What was confirmed before must be there after,
 * and a checkpoint must be whole. Answers how many saves were confirmed in all.
 */
export async function killWhileSaving(kills: number): Promise<number> {
  const profile = mkdtempSync(resolve('node_modules/.cache/profile-'));
  const modules = await serveModules();
  const openPage = async () => {
    const browser = await startKillableBrowser(profile);
    await browser.page.goto(`${modules.url}/tests/browser/saving-page.html`);
    return browser;
  };
  let browser = await openPage();
  let next = 1;
  let count = 0;
  try {
    for (let kill = 0; kill < kills; kill++) {
      const confirmed = { checkpoint: 0, prompt: 0 };
      await browser.page.exposeFunction('confirmSaved', (what: keyof typeof confirmed, number: number) => {
        confirmed[what] = number;
        count++;
      });
      browser.page.evaluate(`saveForEver(${next})`).catch(() => undefined);
      while (confirmed.checkpoint === 0 || confirmed.prompt === 0) await pause(5);
      await pause(Math.random() * 200);
      await browser.kill();
      browser = await openPage();
      const { checkpoint, prompts } = (await browser.page.evaluate('readBack()')) as Awaited<ReturnType<typeof savingPage.readBack>>;
      equal(checkpoint.length, 3);
      ok(
        checkpoint.every((number) => number === checkpoint[0] && number >= confirmed.checkpoint),
        `The checkpoint holds ${checkpoint.join()} after ${confirmed.checkpoint} was confirmed.`,
      );
      const lost = Array.from({ length: 20 }, (_, back) => confirmed.prompt - back).filter(
        (number) => number >= next && !prompts.includes(number),
      );
      equal(lost.join(), '', 'These prompts were saved and are lost.');
      next = Math.max(...checkpoint, ...prompts) + 1;
    }
  } finally {
    await browser.kill();
    await modules.stop();
    rmSync(profile, { recursive: true, force: true, maxRetries: 5 });
  }
  return count;
}
