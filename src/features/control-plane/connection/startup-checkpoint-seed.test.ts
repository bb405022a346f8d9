import { expect, it } from 'vitest';
import { createManualClock } from '../../../../lib/manual-clock';
import { RequestBudget } from '../../../../lib/request-budget';
import { createStartupCheckpointSeed } from './startup-checkpoint-seed';

function createSeed(read: () => Promise<string> = () => Promise.resolve('contents')) {
  const clock = createManualClock();
  const budget = new RequestBudget(clock, 5000);
  const state = { isOwn: true, listeners: new Set<() => void>(), signal: new AbortController().signal };
  const seed = createStartupCheckpointSeed({
    budget,
    current: () => state.isOwn,
    subscribe(listener) {
      state.listeners.add(listener);
      return () => state.listeners.delete(listener);
    },
    read(signal) {
      state.signal = signal;
      return read();
    },
  });
  const take = (isValid = () => true) => seed.take(new RequestBudget(clock, 1000), isValid);
  return { clock, state, take, cancel: seed.cancel };
}

it('hands out what was read ahead, once', async () => {
  const { take, state } = createSeed();
  expect(await take()).toEqual({ value: 'contents' });
  expect(state.listeners.size).toBe(0);
  expect(await take()).toBeUndefined();
  expect(await createSeed(() => Promise.reject(new Error('damaged'))).take()).toEqual({ value: undefined });
});

it('gives nothing once the state has moved on, and in no more time than its taker has', async () => {
  const endless = () => new Promise<string>(() => undefined);
  const moved = createSeed(endless);
  moved.state.isOwn = false;
  for (const tell of moved.state.listeners) tell();
  expect(moved.state.signal.aborted).toBe(true);
  moved.state.isOwn = true;
  expect(await moved.take()).toBeUndefined();

  expect(await createSeed().take(() => false)).toBeUndefined();
  const slow = createSeed(endless);
  const taken = slow.take().catch((error: unknown) => error);
  await slow.clock.advance(1000);
  expect(await taken).toMatchObject({ code: 'request_timeout' });
});
