import { expect, it } from 'vitest';
import { createManualClock } from '../../../../lib/manual-clock';
import { createCheckpointCoalescer } from '../storage/checkpoints/checkpoint-coalescer';
import { controlSnapshotOwner, type SnapshotManifest } from '../storage/model/snapshot-format';
import { createCursorKeeper } from './keep-cursor';
import type { ResyncReason } from './model/resync';
import { RealtimeCursor } from './realtime-cursor';

function createCursor() {
  const clock = createManualClock();
  const asked: ResyncReason[] = [];
  const cursor = new RealtimeCursor({
    scope: 's',
    clock,
    sinks: [{ id: 'state', idempotent: true, apply: ({ data }) => (data.type === 'endless' ? new Promise(() => undefined) : undefined) }],
    onResync: ({ reason }) => asked.push(reason),
  });
  const send = (envelope: object, event = 'message') =>
    cursor.acceptFrame({ event, data: { data: {}, ...envelope } }, cursor.consumer.status().connectionGeneration);
  return { cursor, clock, asked, send };
}

it('starts at a verified checkpoint without asking for anything', async () => {
  const { cursor, clock, asked, send } = createCursor();
  const restore = (seq: number, more = {}) => cursor.restoreReadCheckpoint({ boot: 'A', scope: 's', seq, ...more });
  expect([restore(5, { scope: 'other' }), restore(5, { boot: '' }), restore(-1), restore(0)]).toEqual([false, false, false, true]);
  expect(cursor.begin()).toBeUndefined();
  expect(restore(8)).toBe(true);
  expect(cursor.begin()).toEqual({ boot: 'A', lastSeq: 8 });
  expect([restore(5), restore(9, { boot: 'B' })]).toEqual([true, false]);
  await clock.settle();
  expect(asked).toEqual([]);

  void send({ type: 'server.heartbeat', seq: 12 }, 'ping');
  expect([restore(10), restore(12)]).toEqual([false, true]);
  void send({ type: 'endless', seq: 13 });
  expect(restore(13)).toBe(true);
  void send({ type: 'server.connected', baseline: true, boot: 'B', seq: 2 });
  await clock.settle();
  expect(asked).toEqual(['gap', 'boot_changed']);
  expect(cursor.recoveryRequest).toMatchObject({ reason: 'boot_changed', boot: 'B', requiredCursor: 2 });
  expect([cursor.boot, cursor.seq]).toEqual(['B', 0]);
});

it('writes the cursor down when it has moved and everything before it is written', async () => {
  const { cursor, clock, send } = createCursor();
  const notes: string[] = [];
  let commit: SnapshotManifest | undefined;
  let isPresent = true;
  const { enqueue } = createCheckpointCoalescer<SnapshotManifest>({
    clock,
    async commit(owner, _updates, { cursor: written }) {
      notes.push(`written ${written?.seq}`);
      if (written?.seq === 3) throw new Error('disk full');
      const about = { schema: 1, ownerKey: controlSnapshotOwner(owner), generation: '', savedAt: 0, entries: {} } as const;
      return (commit = written ? { ...about, cursor: written } : about);
    },
  });
  const keep = createCursorKeeper({
    cursor,
    clock,
    owner: 'me',
    isPresent: () => isPresent,
    // Other things are written all the time.
    checkpoints: { enqueue, settle: () => Promise.resolve(), lastCommit: () => commit && { ...commit }, hasLost: () => false },
    facts: () => [],
    failed: () => notes.push('failed'),
  });
  const event = async (seq: number) => {
    await send({ type: 'quick', seq });
    void keep();
  };
  const heard = async () => {
    await clock.advance(1000);
    return notes.splice(0);
  };
  cursor.begin();
  await send({ type: 'server.connected', baseline: true, boot: 'A', seq: 0 });
  await event(1);
  expect(await heard()).toEqual([]);

  expect(cursor.consumer.acknowledgeResync({ generation: 1, boot: 'A', cursor: 1, complete: true })).toBe(true);
  await Promise.all([event(2), event(2)]);
  expect(await heard()).toEqual(['written 2']);
  await event(2);
  expect(await heard()).toEqual([]);
  await event(3);
  expect(await heard()).toEqual(['written 3', 'failed']);
  await event(4);
  isPresent = false;
  expect(await heard()).toEqual(['failed']);
});
