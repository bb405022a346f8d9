// Faults for the stores in memory. One object stands for one process of the app, so that all its stores end together;
// what they had saved goes to the stores of the next process.
import { codedError } from '../../lib/coded-error';

/**
 * The call fails and changes nothing; or the process ends just before or just after the change took effect. Files alone can
 * also be caught half-way: they keep the first half of the new text.
 */
export type StorageFault = 'fail' | 'end-before' | 'end-half' | 'end-after';

export interface StorageCall {
  readonly kind: 'read' | 'change';
  readonly key: string;
  /** Counts the calls of this kind from 1, over all stores of the process. */
  readonly number: number;
}

export interface StorageProcess {
  /** How many changes were begun. */
  readonly changes: number;
  readonly ended: boolean;
  /** Runs one call on storage. Once the process has ended, nothing changes any more and no call settles. */
  call<T>(kind: StorageCall['kind'], key: string, run: () => T): Promise<T>;
  /** The same at once; as it has to come back, it throws "process_ended". */
  callNow<T>(kind: StorageCall['kind'], key: string, run: () => T, half?: () => void): T;
}

const neverSettles = () => new Promise<never>(() => undefined);

export function createStorageProcess(decide: (call: StorageCall) => StorageFault | undefined = () => undefined): StorageProcess {
  const counts = { read: 0, change: 0 };
  let ended = false;

  const callNow: StorageProcess['callNow'] = (kind, key, run, half) => {
    if (ended) throw codedError('process_ended');
    const fault = decide({ kind, key, number: ++counts[kind] });
    if (fault === undefined) return run();
    if (fault === 'fail') throw codedError('storage_failed');
    if (fault === 'end-after') run();
    if (fault === 'end-half') half?.();
    ended = true;
    throw codedError('process_ended');
  };

  return {
    get changes() {
      return counts.change;
    },
    get ended() {
      return ended;
    },
    callNow,
    async call(kind, key, run) {
      try {
        const result = callNow(kind, key, run);
        // Real storage takes a moment: what callers do meanwhile must not matter.
        await Promise.resolve();
        return result;
      } catch (error) {
        if (ended) return neverSettles();
        throw error;
      }
    },
  };
}
