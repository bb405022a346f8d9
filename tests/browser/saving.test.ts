import { expect, it } from 'vitest';
import { keepContractInBrowser, killWhileSaving } from './kill-while-saving';
import { kills } from './killable-browser';

it('finds every confirmed checkpoint and prompt again after the browser was killed', { timeout: 20_000 + kills * 5000 }, async () => {
  expect(await killWhileSaving(kills)).toBeGreaterThan(kills);
});

it("keeps the contract of saved state on the browser's own store", async () => {
  expect(await keepContractInBrowser()).toEqual([]);
});
