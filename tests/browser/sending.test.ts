import { expect, it } from 'vitest';
import { killWhileSending } from './kill-while-sending';
import { kills } from './killable-browser';

it('sends each prompt once, however the app ends meanwhile', { timeout: 60_000 + kills * 60_000 }, async () => {
  await expect(killWhileSending(kills)).resolves.toBeUndefined();
});
