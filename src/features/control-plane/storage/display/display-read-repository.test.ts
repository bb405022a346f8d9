import { describe, expect, it } from 'vitest';
import { abortError } from '../../../../../lib/coded-error';
import { createManualClock } from '../../../../../lib/manual-clock';
import { isBalance, isFriendRequestPage, isNotificationCount, isUsageStats } from '../model/display-payloads';
import type { Balance } from '../model/display-payloads';
import { createDisplayReadRepository } from './display-read-repository';
import type { DisplayReadRequest } from './display-read-repository';

/** Replies are given by hand, in the order of the requests. */
function start(saved: Readonly<Record<string, unknown>> = {}) {
  const clock = createManualClock(100_000);
  const owner = { key: 'ann' as string | null };
  const disk = new Map<string, { readonly data: unknown; readonly savedAt: number }>(
    Object.entries(saved).map(([key, data]) => [key, { data, savedAt: 39_000 }]),
  );
  const errors: string[] = [];
  const replies: ((payload: unknown) => void)[] = [];
  const reads = createDisplayReadRepository({
    clock,
    currentOwner: () => owner.key,
    load: (who, _, key) => (key === 'broken' ? Promise.reject(new Error('disk')) : Promise.resolve(disk.get(`${who} ${key}`) ?? null)),
    save: async (who, _, key, data) => {
      if (key === 'full') throw new Error('disk');
      disk.set(`${who} ${key}`, { data, savedAt: clock.wall() });
    },
    onError: (code) => errors.push(code),
    capacity: 3,
  });
  const request = (key = 'points', ttlMs = 60_000): DisplayReadRequest<Balance> => ({
    scope: 'cloud',
    domain: 'balance',
    key,
    ttlMs,
    validate: isBalance,
    fetch: () =>
      new Promise((resolve, reject) => {
        replies.push((payload) => {
          if (payload instanceof Error) reject(payload);
          else resolve(payload);
        });
      }),
  });
  const answer = async (payload: unknown) => {
    await clock.settle();
    replies.shift()?.(payload);
    await clock.settle();
  };
  return { ...reads, clock, owner, disk, errors, replies, request, answer };
}

it('shows the saved copy at once, then a fresh one that all screens share', async () => {
  const reads = start({ 'ann points': { balance: 1 } });
  const request = reads.request();
  expect(await reads.hydrate(request)).toEqual({ data: { balance: 1 }, savedAt: 39_000, stale: true, loading: false, error: null });
  const both = Promise.all([reads.refresh(request), reads.refresh(request, true)]);
  await reads.clock.settle();
  expect([reads.peek(request).loading, reads.replies.length]).toEqual([true, 1]);
  await reads.answer({ balance: 2 });
  expect((await both).map(({ data, stale }) => [data, stale])).toEqual(Array.from({ length: 2 }, () => [{ balance: 2 }, false]));
  expect(await reads.refresh(request)).toMatchObject({ data: { balance: 2 } });
  void reads.refresh(reads.request('points', 0));
  await reads.clock.settle();
  expect([reads.replies.length, reads.disk.get('ann points')?.data]).toEqual([1, { balance: 2 }]);
  reads.clock.jumpWall(-1);
  expect(reads.peek(request).stale).toBe(true);
});

it('drops what was read for somebody else, and spins for nobody who comes back', async () => {
  const reads = start();
  const request = reads.request();
  await reads.commit(request, { balance: 1 });
  const work = reads.refresh(request, true);
  await reads.clock.settle();
  reads.owner.key = 'bob';
  reads.bindOwners();
  reads.owner.key = 'ann';
  reads.bindOwners();
  await reads.answer({ balance: 2 });
  expect(await work).toMatchObject({ data: null });
  expect(reads.peek(request)).toMatchObject({ data: { balance: 1 }, loading: false, stale: true });
  expect(reads.disk.get('ann points')?.data).toEqual({ balance: 1 });

  reads.owner.key = null;
  expect(await reads.refresh(request, true)).toMatchObject({ data: null, loading: false });
  await expect(reads.commit(request, { balance: 3 })).rejects.toThrow('display_response_invalid');
});

it('lets a commit and an announced change outrun a running read', async () => {
  const reads = start();
  const request = reads.request();
  const late = reads.refresh(request);
  await reads.clock.settle();
  await reads.commit(request, { balance: 5 });
  await reads.answer({ balance: 4 });
  expect(await late).toMatchObject({ data: null });
  expect(reads.peek(request)).toMatchObject({ data: { balance: 5 }, stale: false });

  const cancelled = reads.refresh(request, true);
  await reads.clock.settle();
  reads.invalidate('cloud', 'balance');
  const next = reads.refresh(request);
  await reads.answer({ balance: 6 });
  await reads.answer({ balance: 7 });
  expect([(await cancelled).data, (await next).data]).toEqual([null, { balance: 7 }]);
  // It was old before, so nothing else tells whoever shows it.
  expect(reads.invalidations(request)).toBe(1);
});

it('asks once more when the choice of a computer has ended its read, and speaks of no failure', async () => {
  const { refresh, peek, request, answer } = start();
  const refreshed = refresh(request());
  await answer(abortError('stale_read_cancelled'));
  expect(peek(request())).toMatchObject({ loading: true, error: null });
  await answer({ balance: 3 });
  expect(await refreshed).toMatchObject({ data: { balance: 3 }, error: null });
});

it('keeps what it has when disk or network fail, and says so', async () => {
  const reads = start({ 'ann bad': { balance: 'x' } });
  expect(await reads.hydrate(reads.request('bad'))).toMatchObject({ data: null, error: 'display_cache_unavailable' });
  await reads.commit(reads.request('broken'), { balance: 1 });
  for (const reply of [new Error('offline'), { balance: null }]) {
    const work = reads.refresh(reads.request('broken'), true);
    await reads.answer(reply);
    expect(await work).toMatchObject({ data: { balance: 1 }, stale: true, loading: false, error: 'display_refresh_failed' });
  }
  await reads.commit(reads.request('full'), { balance: 1 });
  expect(reads.errors).toEqual(['display_cache_unavailable', 'display_persist_failed']);

  await reads.commit(reads.request('a'), { balance: 1 });
  await reads.commit(reads.request('b'), { balance: 1 });
  expect([reads.peek(reads.request('broken')).data, reads.peek(reads.request('full')).data]).toEqual([null, { balance: 1 }]);
});

describe('documents', () => {
  const usage = {
    range: 'day',
    generatedAt: 1,
    scannedFiles: 0,
    since: '',
    totals: { input: 1, output: 1, cacheRead: 0, cacheWrite: 0, tokens: 2, messages: 1, costUsd: null, costCny: 0.5 },
    byDay: [],
    byModel: [{ model: 'm', tokens: 2, costCny: null, costUsd: null }],
  };
  const friendRequest = { id: '1', requesterId: 'a', recipientId: 'b', status: 'pending', createdAt: 1, expiresAt: 2 };

  it.each<[boolean, (value: unknown) => boolean, unknown]>([
    [true, isUsageStats, usage],
    [false, isUsageStats, { ...usage, range: 'year' }],
    [false, isUsageStats, { ...usage, byModel: [{}] }],
    [true, isFriendRequestPage, { items: [friendRequest], nextCursor: null }],
    [false, isFriendRequestPage, { items: [{ ...friendRequest, status: 'lost' }] }],
    [true, isNotificationCount, { throughCursor: '', unreadCount: 0 }],
    [false, isNotificationCount, { throughCursor: '', unreadCount: 1.5 }],
  ])('are sound: %s, by %s of %j', (expected, test, value) => {
    expect(test(value)).toBe(expected);
  });
});
