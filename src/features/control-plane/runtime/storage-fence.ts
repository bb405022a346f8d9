// Keeps a retired generation away from storage, and all saves of all generations in one line.
//
// A save starts at once when none is pending, else after those before it. A load waits for the saves that were pending when it
// was asked for, so that a new generation reads what the old one still wrote.
import { abortError } from '../../../../lib/coded-error';

type Operation = (...args: readonly unknown[]) => unknown;

interface StorageFence {
  /** The same storage for one generation: its loads and saves fail once `isCurrent` does not hold any more. */
  storageFor<Storage extends object>(storage: Storage, isCurrent: () => boolean): Storage;
  /** Settles when the saves that are pending now have settled. */
  settled(): Promise<void>;
}

const isSave = (name: string) => name.startsWith('save') || name === 'clearAccountSession';
const isLoad = (name: string) => name.startsWith('load');

export function createStorageFence(): StorageFence {
  let tail: Promise<unknown> = Promise.resolve();
  let pending = 0;

  const save = (run: () => unknown) => {
    const before = tail;
    const result = pending === 0 ? attempt(run) : before.then(run);
    pending++;
    tail = result
      .catch(() => undefined)
      .then(() => {
        pending--;
      });
    return result;
  };

  return {
    storageFor(storage, isCurrent) {
      const guarded = (operation: Operation, args: readonly unknown[]) => () => {
        if (!isCurrent()) throw abortError('runtime_storage_owner_retired');
        return operation(...args);
      };
      const members = Object.entries(storage).map(([name, member]: [string, unknown]) => {
        if (typeof member !== 'function' || !(isSave(name) || isLoad(name))) return [name, member] as const;
        const operation = member as Operation;
        const fenced: Operation = isSave(name)
          ? (...args) => save(guarded(operation, args))
          : (...args) => (pending === 0 ? attempt(guarded(operation, args)) : tail.then(guarded(operation, args)));
        return [name, fenced] as const;
      });
      return Object.fromEntries(members) as typeof storage;
    },
    async settled() {
      await tail;
    },
  };
}

/** Runs at once; a thrown error becomes a rejection. */
async function attempt(run: () => unknown): Promise<unknown> {
  return run();
}
