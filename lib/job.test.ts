import { expect, it } from 'vitest';
import { startJob } from './job';

it('drops what arrives after the owner has changed', async () => {
  let owner = 'A';
  const job = startJob(() => owner === 'A', 'stale_read_cancelled');
  expect(job.take(await Promise.resolve('mine'))).toBe('mine');
  const failure = new Error('offline');
  expect(job.caught(failure)).toBe(failure);
  owner = 'B';
  const stale = expect.objectContaining({ name: 'AbortError', message: 'stale_read_cancelled' });
  expect(() => job.take('theirs')).toThrow(stale);
  expect(() => job.caught(failure)).toThrow(stale);
});
