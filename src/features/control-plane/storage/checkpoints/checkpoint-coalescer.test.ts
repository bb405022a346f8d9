import { expect, it } from 'vitest';
import { createManualClock } from '../../../../../lib/manual-clock';
import type { SnapshotChange, SnapshotCommitOptions } from '../model/snapshot-change';
import { createCheckpointCoalescer } from './checkpoint-coalescer';
import type { CheckpointRequest } from './checkpoint-coalescer';

type Commit = readonly [owner: string, updates: readonly SnapshotChange[], options: SnapshotCommitOptions];

function coalescer(answer: (owner: string) => Promise<string> = (owner) => Promise.resolve(owner)) {
  const clock = createManualClock();
  const commits: Commit[] = [];
  const made = createCheckpointCoalescer({
    clock,
    commit: (...commit: Commit) => {
      commits.push(commit);
      return answer(commit[0]);
    },
  });
  return { ...made, clock, commits };
}

const request = (owner: string, key: string, data: unknown, more: Partial<CheckpointRequest> = {}): CheckpointRequest => ({
  owner,
  key,
  current: () => true,
  capture: () => ({ updates: [{ domain: 'd', key: 'fact', data }] }),
  ...more,
});

const withCursor = (seq: number, boot = 'b') => ({ capture: () => ({ updates: [], cursor: { boot, scope: 's', seq } }) });
const outcomes = async (promises: readonly Promise<string>[]) =>
  (await Promise.allSettled(promises)).map((one) => (one.status === 'fulfilled' ? one.value : (one.reason as Error).message));

it('commits once per owner, one delay after the first request, with the newest state', async () => {
  const { enqueue, clock, commits } = coalescer();
  const results = [enqueue(request('a', 'k', 1, { order: 2 }))];
  for (let turn = 0; turn < 9; turn++) {
    await clock.advance(100);
    results.push(enqueue(request('a', 'k', turn, { order: turn === 8 ? 1 : 2 })));
  }
  results.push(
    enqueue(request('b', 'k', 'b')),
    enqueue(request('a', 'x', 'x', withCursor(9))),
    enqueue(request('a', 'y', 'y', withCursor(7))),
  );
  expect(commits).toEqual([]);
  await clock.advance(100);
  expect(commits).toEqual([
    ['a', [{ domain: 'd', key: 'fact', data: 7 }], { cursor: { boot: 'b', scope: 's', seq: 9 } }],
    ['b', [{ domain: 'd', key: 'fact', data: 'b' }], {}],
  ]);
  expect(await outcomes(results)).toEqual([...Array.from({ length: 10 }, () => 'a'), 'b', 'a', 'a']);
  expect(clock.pending()).toBe(0);
});

it('tells each requester of its own failure only', async () => {
  let left = false;
  const { enqueue, flush, commits } = coalescer((owner) =>
    owner === 'broken' ? Promise.reject(new Error('disk')) : Promise.resolve(owner),
  );
  const results = [
    enqueue(request('broken', 'k', 1)),
    enqueue(request('a', 'gone', 1, { current: () => false })),
    enqueue(request('a', 'leaves', 1, { current: () => !left, capture: () => ({ updates: [] }) })),
    enqueue(request('a', 'stays', 1, { capture: () => ((left = true), { updates: [] }) })),
    enqueue(request('torn', 'x', 1, withCursor(1, 'b1'))),
    enqueue(request('torn', 'y', 1, withCursor(1, 'b2'))),
  ];
  await flush();
  const cancelled = 'checkpoint_scope_cancelled';
  const conflict = 'checkpoint_cursor_scope_conflict';
  expect(await outcomes(results)).toEqual(['disk', cancelled, cancelled, 'a', conflict, conflict]);
  expect(commits.map(([owner]) => owner)).toEqual(['broken', 'a']);
});

it('takes nothing on when its clock has ended', () => {
  const schedule = () => {
    throw new Error('ended');
  };
  const { enqueue, dispose } = createCheckpointCoalescer({ clock: { schedule }, commit: () => Promise.resolve() });
  expect(() => enqueue(request('a', 'k', 1))).toThrow('ended');
  // Whatever still waited would fail here, with nobody to hear of it.
  dispose();
});

it('flushes what came during a flush, and ends for good', async () => {
  const finish: (() => void)[] = [];
  const { enqueue, flush, dispose, clock, commits } = coalescer(
    (owner) =>
      new Promise((resolve) =>
        finish.push(() => {
          resolve(owner);
        }),
      ),
  );
  const first = enqueue(request('a', 'k', 1));
  const flushed = flush();
  await clock.settle();
  const second = enqueue(request('a', 'k', 2));
  const both = flush();
  finish[0]?.();
  await flushed;
  await clock.settle();
  expect(commits).toHaveLength(2);
  const third = enqueue(request('b', 'k', 3));
  dispose();
  dispose();
  finish[1]?.();
  await both;
  expect(await outcomes([first, second, third, enqueue(request('a', 'k', 4))])).toEqual([
    'a',
    ...Array.from({ length: 3 }, () => 'checkpoint_coalescer_disposed'),
  ]);
  expect([commits.length, clock.pending()]).toEqual([2, 0]);
});
