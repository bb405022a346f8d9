import { expect, it } from 'vitest';
import { createManualClock } from '../../../../../lib/manual-clock';
import { createMemoryContentCache } from '../../../../platform/content-cache/memory';
import type { NativeProofs } from '../../../../platform/native-proofs/port';
import { createStorageProcess } from '../../../../platform/storage-faults';
import type { CheckpointObservationRecord } from './checkpoint-observation';
import { createNativeSnapshotCheckpointObserver } from './native-checkpoint-observer';
import { createSnapshotCheckpointStore } from './snapshot-checkpoint-store';
import { createSnapshotIO } from './snapshot-io';

const traces: string[] = [];
const native = (qaTracingAllowed: boolean): NativeProofs => ({
  getProof: () => ({ qaTracingAllowed, contentHashSuccessCalls: 3, contentHashFailureCalls: 0 }),
  getLifecycleProof: () => {
    throw new Error('not asked for');
  },
  recordAppRequest: () => undefined,
  recordTrace: (text) => traces.push(text),
});
const TEST_BUILD = 'test-0123abc-p7';

it('hands on the timings of test builds only, the newest of the last operations', async () => {
  const none = [
    createNativeSnapshotCheckpointObserver(null, TEST_BUILD),
    createNativeSnapshotCheckpointObserver(native(true), 'production-0'),
  ];
  expect(none).toEqual([undefined, undefined]);

  const record = (id: number, at: number): CheckpointObservationRecord => ({
    id: `${id}`,
    startedAt: 0,
    at,
    kind: 'load',
    durable: false,
    stages: [],
  });
  for (const allowed of [false, true]) {
    const observe = createNativeSnapshotCheckpointObserver(native(allowed), TEST_BUILD);
    for (let at = 0; at < 2; at++) for (let id = 0; id < 20; id++) observe?.(record(id, at));
    await Promise.resolve();
  }
  expect(traces).toHaveLength(16);
  expect(JSON.parse(traces[0] ?? '')).toEqual({
    id: '4',
    build: TEST_BUILD,
    startedAt: 0,
    phase: 'checkpoint-io',
    checkpoint: { at: 1, kind: 'load', durable: false, nativeHash: { successCalls: 3, failureCalls: 0 }, failed: false, stages: [] },
  });
});

it('tells of every stage of a commit, and of the one that failed', async () => {
  const records = new Map<string, CheckpointObservationRecord>();
  const process = createStorageProcess(({ kind, number }) => (kind === 'change' && number > 3 ? 'fail' : undefined));
  const store = createSnapshotCheckpointStore({
    io: createSnapshotIO(createMemoryContentCache(undefined, process)),
    clock: createManualClock(),
    random: () => 0.5,
    observer: (record) => records.set(record.id, record),
  });
  await store.save('me', 'd', 'a', 1);
  await expect(store.save('me', 'd', 'b', 1)).rejects.toThrow('storage_failed');
  await store.settledCleanup();
  const [first, second] = Array.from(records.values(), ({ durable, stages }) => [
    durable,
    stages.filter(({ failures }) => failures > 0).map(({ stage }) => stage),
  ]);
  expect([first, second]).toEqual([
    [true, []],
    [false, ['transaction', 'fact-write', 'cleanup']],
  ]);
});
