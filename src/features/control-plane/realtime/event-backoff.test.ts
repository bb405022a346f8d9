import { expect, it } from 'vitest';
import { createEventBackoff } from './event-backoff';

it('doubles the delay up to its limit, until a connection has lasted', () => {
  const options = { baseMs: 1000, maxMs: 15_000, stableMs: 15_000 };
  const backoff = createEventBackoff({ ...options, jitter: 0.2 }, () => 0.5);
  expect(Array.from({ length: 6 }, backoff.nextDelay)).toEqual([1000, 2000, 4000, 8000, 15_000, 15_000]);
  backoff.noteStable(0, 14_999);
  expect(backoff.attempt()).toBe(6);
  backoff.noteStable(0, 15_000);
  expect(backoff.nextDelay()).toBe(1000);
  expect(createEventBackoff({ ...options, jitter: 0.2 }, () => 0).nextDelay()).toBe(800);
});
