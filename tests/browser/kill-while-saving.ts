import { equal, ok } from 'node:assert/strict';
import { setTimeout as pause } from 'node:timers/promises';
import { awaitKill, withProfile, type KillableBrowser } from './killable-browser';
import type { savingPage } from './pages/saving-page';
import { serveModules } from './serve-modules';

/** Answers what a real browser's store breaks of the contract of saved state. */
export async function keepContractInBrowser(): Promise<readonly string[]> {
  const modules = await serveModules();
  try {
    return await withProfile(`${modules.url}/tests/browser/pages/saving-page.html`, async (openPage) => {
      const { page } = await openPage();
      return (await page.evaluate('keepContract()')) as Awaited<ReturnType<typeof savingPage.keepContract>>;
    });
  } finally {
    await modules.stop();
  }
}

/**
 * Kills a real browser again and again while it saves checkpoints and prompts. What was confirmed before must be there after,
 * and a checkpoint must be whole. Answers how many saves were confirmed in all.
 */
export async function killWhileSaving(kills: number): Promise<number> {
  const modules = await serveModules();
  let count = 0;
  try {
    for (let kill = 1; kill <= kills; kill++)
      count += await withProfile(`${modules.url}/tests/browser/pages/saving-page.html`, (openPage) => killOnce(openPage, kill));
  } finally {
    await modules.stop();
  }
  return count;
}

async function killOnce(openPage: () => Promise<KillableBrowser>, kill: number): Promise<number> {
  const saving = await openPage();
  const confirmed = { checkpoint: 0, prompt: 0 };
  await saving.page.exposeFunction('confirmSaved', (what: keyof typeof confirmed, number: number) => {
    confirmed[what] = number;
  });
  saving.page.evaluate('saveForEver()').catch(() => undefined);
  while (confirmed.checkpoint === 0 || confirmed.prompt === 0) await pause(5);
  await awaitKill(kill, 300);
  await saving.kill();

  const { page } = await openPage();
  const { checkpoint, prompts } = (await page.evaluate('readBack()')) as Awaited<ReturnType<typeof savingPage.readBack>>;
  equal(checkpoint.length, 3);
  ok(
    checkpoint.every((number) => number === checkpoint[0] && number >= confirmed.checkpoint),
    `The checkpoint holds ${checkpoint.join()} after ${confirmed.checkpoint} was confirmed.`,
  );
  const latest = Array.from({ length: Math.min(20, confirmed.prompt) }, (_, back) => confirmed.prompt - back);
  equal(latest.filter((number) => !prompts.includes(number)).join(), '', 'These prompts were saved and are lost.');
  return confirmed.checkpoint + confirmed.prompt;
}
