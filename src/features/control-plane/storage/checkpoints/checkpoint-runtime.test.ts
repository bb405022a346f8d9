import { expect, it, vi } from 'vitest';
import { createManualClock } from '../../../../../lib/manual-clock';
import { createSeededRandom } from '../../../../../lib/random';
import { createMemoryContentCache } from '../../../../platform/content-cache/memory';
import { CHECKPOINT_SELECTIONS, controlFactProtection } from '../model/checkpoint-selections';
import type { ProtectionState } from '../model/checkpoint-selections';
import { completedReadCutPrefix, hasCurrentReadCutFacts } from '../model/read-cut';
import type { ReadCut, ReadCutContext } from '../model/read-cut';
import { controlSnapshotOwner } from '../model/snapshot-format';
import { createSnapshotCheckpointStore } from '../snapshots/snapshot-checkpoint-store';
import { createSnapshotIO } from '../snapshots/snapshot-io';
import { createCheckpointRuntime } from './checkpoint-runtime';
import type { CheckpointRequest } from './checkpoint-coalescer';

const { sessionsList, syncList } = CHECKPOINT_SELECTIONS;
const pc = '["orvo.mobile.owner.v1","pc","ann","test","a","s","pc1",""]';
const context: ReadCutContext = {
  owner: pc,
  epoch: 1,
  activeId: 's1',
  consumer: {},
  connection: 1,
  resync: 1,
  boot: 'b',
  scope: 's',
};

function start() {
  const clock = createManualClock();
  const io = createSnapshotIO(createMemoryContentCache());
  const store = createSnapshotCheckpointStore({ io, clock, random: createSeededRandom(1) });
  const present = { context: context as ReadCutContext | null, epoch: new AbortController() };
  const protection: ProtectionState = { owner: pc, activeSessionId: 's1', sessions: [], windows: [] };
  const runtime = createCheckpointRuntime({
    store,
    clock,
    currentReadEpoch: () => present.epoch,
    captureReadCutContext: () => present.context,
    protection: () => protection,
  });
  const list = (data: unknown, cursor?: number): CheckpointRequest => ({
    owner: pc,
    key: 'k',
    current: () => true,
    capture: () => ({
      updates: [{ ...sessionsList, data }],
      ...(cursor === undefined ? {} : { cursor: { boot: 'b', scope: 's', seq: cursor } }),
    }),
  });
  return { clock, store, runtime, present, list };
}

it('proves a read from its cut while events rewrite the live facts, and no longer once another fact has changed', async () => {
  const { runtime, list } = start();
  const read = await runtime.publish(pc, [
    { ...sessionsList, data: 1 },
    { ...syncList, data: 1 },
  ]);
  const cut: ReadCut = { ...(read.publication ?? { context, receipt: read.receipt, successors: {} }), seq: 5, expiresAt: 1000 };
  const ask = (completedCursor: number, current = context, now = 0) => {
    const question = {
      cut,
      publication: runtime.publication(),
      current,
      ownerKey: controlSnapshotOwner(pc),
      now,
      valid: runtime.validReceipt,
    };
    const core = {
      boot: 'b',
      scope: 's',
      connectionGeneration: 1,
      resyncGeneration: 1,
      committedCursor: completedCursor,
      unknownSinks: [],
    };
    const request = { boot: 'b', scope: 's', generation: 1, requiredCursor: 5, unknownSinks: [] };
    return [hasCurrentReadCutFacts({ ...question, completedCursor }), completedReadCutPrefix({ ...question, core, request })];
  };
  const queued = runtime.enqueue(list(2, 7));
  await runtime.flush();
  expect(await queued).toMatchObject({ cursor: { seq: 7 } });
  expect([ask(5), ask(7)]).toEqual([
    [true, 5],
    [true, 7],
  ]);
  expect(ask(5, context, 1000)).toEqual([false, undefined]);
  const resynced = { ...context, resync: 2 };
  expect([ask(5, resynced)[0], ask(7, resynced)[0]]).toEqual([true, false]);

  runtime.releaseReceipt((await runtime.publish(pc, [{ ...syncList, data: 2 }])).receipt);
  expect(ask(5)).toEqual([false, undefined]);
});

it('gives every proof back when its reads are cancelled, and at the end', async () => {
  const { runtime, store, present, list, clock } = start();
  const publish = async () => {
    runtime.releaseReceipt((await runtime.publish(pc, [{ ...syncList, data: clock.wall() }])).receipt);
    const queued = runtime.enqueue(list(clock.wall(), 1));
    await runtime.flush();
    await queued;
  };
  await publish();
  expect([runtime.publication(), runtime.cursorReceipt()]).not.toContain(null);
  const former = present.epoch;
  present.epoch = new AbortController();
  runtime.watchEpoch();
  former.abort();
  expect(runtime.publication()).not.toBeNull();
  present.epoch.abort();
  expect([runtime.publication(), runtime.cursorReceipt()]).toEqual([null, null]);

  present.epoch = new AbortController();
  await clock.advance(1);
  await publish();
  const waiting = runtime.enqueue(list(1));
  const late = runtime.publish(pc, [{ ...syncList, data: 'late' }]);
  runtime.dispose();
  await expect(waiting).rejects.toThrow('checkpoint_coalescer_disposed');
  expect(await late).toMatchObject({ publication: null, publicationCurrent: false });
  runtime.releaseReceipt((await late).receipt);
  expect(store.receiptDiagnostics()).toEqual({ owners: 0, receipts: 0, referenceLeases: 0, entryLeases: 0 });
  expect(clock.pending()).toBe(0);
});

it('leaves no publication when the reads changed during the commit, unless the identity alone counts', async () => {
  const { runtime, present } = start();
  const observed = vi.fn<(publication: unknown, context: ReadCutContext) => void>();
  runtime.observePublications(observed);
  const resyncDuring = async (identityOnly: boolean) => {
    present.context = context;
    const work = runtime.publish(pc, [{ ...syncList, data: identityOnly }], {}, identityOnly);
    present.context = { ...context, resync: 2 };
    const { publication, receipt } = await work;
    runtime.releaseReceipt(receipt);
    return publication !== null;
  };
  expect([await resyncDuring(false), await resyncDuring(true)]).toEqual([false, true]);
  expect(observed).toHaveBeenCalledTimes(2);
  expect(runtime.publication()?.context).toBe(context);
});

it('protects the lists, the open session and those in which something is going on', () => {
  const session = (sessionId: string, busy: boolean) => ({ sessionId, busy, optimistic: false, streaming: false });
  const state: ProtectionState = {
    owner: pc,
    activeSessionId: 's1',
    sessions: [session('s1', true), session('s2', true), session('s3', false)],
    windows: [
      { sessionId: 's2', geometryKey: 'w2' },
      { sessionId: 's3', geometryKey: 'w3' },
    ],
  };
  const target = (id: string) => `["test","ann","work","pc","pc1","${id}"]`;
  expect(controlFactProtection(state).slice(5)).toEqual([
    { owner: controlSnapshotOwner(pc), domain: 'session', key: target('s1') },
    { owner: controlSnapshotOwner(pc), domain: 'session', key: target('s2') },
    { owner: controlSnapshotOwner(pc), domain: 'sync-window', key: 'w2' },
  ]);
  expect(controlFactProtection({ ...state, owner: null })).toEqual([]);
});
