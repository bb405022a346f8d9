import { expect, it } from 'vitest';
import { createManualClock } from '../../../../lib/manual-clock';
import { createCheckpointCoalescer } from '../storage/checkpoints/checkpoint-coalescer';
import type { CursorReceipt } from '../storage/checkpoints/checkpoint-runtime';
import type { SnapshotReceipt } from '../storage/model/snapshot-change';
import type { ResyncReason } from './model/resync';
import { RealtimeCursor } from './realtime-cursor';
import { createRealtimeObservation } from './realtime-observation';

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
  expect([restore(5), restore(9, { boot: 'B' })]).toEqual([false, false]);
  await clock.settle();
  expect(asked).toEqual([]);

  void send({ type: 'server.heartbeat', seq: 12 }, 'ping');
  expect([restore(10), restore(12)]).toEqual([false, true]);
  void send({ type: 'endless', seq: 13 });
  expect(restore(13)).toBe(false);
  void send({ type: 'server.connected', baseline: true, boot: 'B', seq: 2 });
  await clock.settle();
  expect(asked).toEqual(['gap', 'boot_changed']);
  expect(cursor.recoveryRequest).toMatchObject({ reason: 'boot_changed', boot: 'B', requiredCursor: 2 });
  expect([cursor.boot, cursor.seq]).toEqual(['B', 0]);
});

it('tells once that a connection lives, and writes the cursor down when it has moved and everything is right', async () => {
  const { cursor, clock, send } = createCursor();
  const notes: string[] = [];
  let receipt: CursorReceipt | null = null;
  let owner = 'me';
  const { enqueue } = createCheckpointCoalescer<CursorReceipt | null>({
    clock,
    async commit(name, _updates, { cursor: written }) {
      notes.push(`written ${written?.seq}`);
      if (written?.seq === 3) throw new Error('disk full');
      return (receipt = written ? { owner: name, checkpoint: {} as SnapshotReceipt, cursor: written } : null);
    },
  });
  cursor.begin();
  const observe = createRealtimeObservation({
    cursor,
    enqueue,
    current: () => true,
    generation: () => 1,
    modern: () => true,
    validated: () => notes.push('alive'),
    accepted: () => undefined,
    observeReadiness: () => undefined,
    owner: () => owner,
    context: (name) => name,
    sameContext: (a, b) => a === b,
    settlePublications: () => Promise.resolve(),
    cursorReceipt: () => receipt,
    validReceipt: () => true,
    progress: () => undefined,
    persistenceFailed: () => notes.push('failed'),
  });
  const event = (seq: number) => observe(() => send({ type: 'quick', seq }));
  const heard = async () => {
    await clock.advance(1000);
    return notes.splice(0);
  };
  const hello = 'data: {"type":"server.connected","baseline":true,"boot":"A","seq":0}\n\nevent: ping\ndata: {"seq":0}\n\n';
  await observe(() => cursor.feedChunk(hello, 1));
  await event(1);
  expect(await heard()).toEqual(['alive']);

  expect(cursor.consumer.acknowledgeResync({ generation: 1, boot: 'A', cursor: 1, complete: true })).toBe(true);
  await Promise.all([event(2), event(2)]);
  expect(await heard()).toEqual(['written 2']);
  await event(2);
  expect(await heard()).toEqual([]);
  await event(3);
  expect(await heard()).toEqual(['written 3', 'failed']);
  await event(4);
  owner = 'somebody else';
  expect(await heard()).toEqual(['failed']);
});
