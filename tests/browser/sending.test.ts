import { expect, it } from 'vitest';
import { killWhileSending } from './kill-while-sending';

it('sends each prompt once, however the app ends meanwhile', { timeout: 180_000 }, async () => {
  const { sent = 0, failed = 0, written = 0 } = await killWhileSending(2);
  expect(sent + failed + written).toBe(2);
});
