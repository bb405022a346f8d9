import { setTimeout as pause } from 'node:timers/promises';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { awaitKill, kills, withProfile, type KillableBrowser } from './killable-browser';
import type { storagePage } from './pages/storage-page';
import { serveModules } from './serve-modules';

let modules: Awaited<ReturnType<typeof serveModules>>;

beforeAll(async () => {
  modules = await serveModules();
});
afterAll(async () => {
  await modules.stop();
});

const withPage = (work: (open: () => Promise<KillableBrowser>) => Promise<void>) =>
  withProfile(`${modules.url}/tests/browser/pages/storage-page.html`, work);

it('keeps every storage contract in a real browser', () =>
  withPage(async (open) => {
    const { page } = await open();
    expect(await page.evaluate('keepContracts()')).toEqual([]);
  }));

it('still has what was confirmed before the browser was killed, and nothing torn', { timeout: 20_000 + kills * 5000 }, async () => {
  for (let kill = 1; kill <= kills; kill++)
    await withPage(async (open) => {
      const writer = await open();
      const confirmed = { texts: 0, files: 0 };
      await writer.page.exposeFunction('confirmWrite', (store: keyof typeof confirmed, number: number) => {
        confirmed[store] = number;
      });
      writer.page.evaluate('writeForEver()').catch(() => undefined);
      while (confirmed.texts < 3 || confirmed.files < 3) await pause(5);
      await awaitKill(kill, 300);
      await writer.kill();
      const { page } = await open();
      const left = (await page.evaluate('readBack()')) as Awaited<ReturnType<typeof storagePage.readBack>>;
      for (const store of ['texts', 'files'] as const) {
        const [a, b] = left[store];
        // Both were written together.
        expect([store, b]).toEqual([store, a]);
        expect(a).toBeGreaterThanOrEqual(confirmed[store]);
      }
    });
});
