/*
 * Loads a page that opens the app's store on real browser storage, changes two settings through
 * the store's actions, reloads, and reads them back from a newly opened store. It ends by writing
 * to the store directly, which has to be rejected. The module server runs for the whole test and
 * is stopped even when a check fails.
 */
import { expect, it } from 'vitest';
import { open } from './app';
import { serveModules } from './serve-modules';

it('keeps what the user has set over a reload, and takes no change but by its actions', async () => {
  const modules = await serveModules(['zustand', 'zustand/vanilla']);
  try {
    const page = await open();
    await page.goto(`${modules.url}/tests/browser/pages/store-page.html`);
    await page.waitForFunction('globalThis.openStore');
    const set = await page.evaluate(`openStore().then(async (store) => {
      const { togglePinnedSession, toggleDiagnosticsUnlocked } = store.getState();
      return [togglePinnedSession('plans'), await toggleDiagnosticsUnlocked()];
    })`);
    expect(set).toEqual([true, true]);
    // The pin has to be in storage before the reload, or the new page could find nothing to
    // restore.
    await expect.poll(() => page.evaluate("storage.loadPinnedSessions().then((pins) => pins.has('plans'))")).toBe(true);

    await page.reload();
    await page.waitForFunction('globalThis.openStore');
    // The set of pins is spread into an array, to compare as a plain list. It is polled because
    // the saved values may arrive after the store has opened.
    const kept = 'openStore().then((store) => [[...store.getState().pinnedSessionIds], store.getState().diagnosticsUnlocked])';
    await expect.poll(() => page.evaluate(kept)).toEqual([['plans'], true]);
    const write = page.evaluate('openStore().then((store) => store.setState({ hydrated: false }))');
    await expect(write).rejects.toThrow('orvo_store_raw_write_forbidden');
  } finally {
    await modules.stop();
  }
});
