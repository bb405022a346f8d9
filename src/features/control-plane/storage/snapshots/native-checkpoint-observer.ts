// Hands the timings of loads and commits to the phone's tracing, in test builds only.
import { isWhole } from '../../../../../lib/json';
import type { NativeProof, NativeProofs } from '../../../../platform/native-proofs/port';
import type { CheckpointObservationRecord, CheckpointObserver } from './checkpoint-observation';

const MOST_OPERATIONS = 16;

export function createNativeSnapshotCheckpointObserver(native: NativeProofs | null, build: string): CheckpointObserver | undefined {
  if (native === null || !/^test-[0-9a-f]{7,40}-p\d+$/.test(build)) return undefined;
  const latest = new Map<string, CheckpointObservationRecord>();

  const flush = () => {
    const records = [...latest.values()];
    latest.clear();
    try {
      const proof = native.getProof();
      if (proof.qaTracingAllowed !== true) return;
      const calls = { ...callsOf(proof, 'nativeHash', 'contentHash'), ...callsOf(proof, 'nativeReadHash', 'contentReadHash') };
      for (const { id, startedAt, at, kind, durable, stages } of records) {
        const failed = stages.some(({ failures }) => failures > 0);
        const checkpoint = { at, kind, durable, ...calls, failed, stages };
        native.recordTrace(JSON.stringify({ id, build, startedAt, phase: 'checkpoint-io', checkpoint }));
      }
    } catch {
      // A trace is never worth a failure.
    }
  };

  return (record) => {
    if (latest.size === 0) queueMicrotask(flush);
    latest.set(record.id, record);
    const [oldest = ''] = latest.keys();
    if (latest.size > MOST_OPERATIONS) latest.delete(oldest);
  };
}

function callsOf(proof: NativeProof, name: string, counter: string) {
  const [successCalls, failureCalls] = [proof[`${counter}SuccessCalls`], proof[`${counter}FailureCalls`]];
  return isWhole(successCalls) && isWhole(failureCalls) ? { [name]: { successCalls, failureCalls } } : {};
}
