import { advance } from './engine-run';
import type { EngineRun } from './engine-run';
import { isolate, unknownSinksOf } from './ledger-entry';
import type { IsolatedReceipts, LedgerEntry } from './ledger-entry';

export type LedgerBook = ReturnType<typeof createLedgerBook>;

/** The frames of a ledger, in the order in which they came, with running sums of what they take. */
export function createLedgerBook() {
  const pending = new Map<string, LedgerEntry>();
  const isolated = new Map<string, IsolatedReceipts>();
  let ordinal = 0;
  let bytes = 0;
  let slots = 0;

  const forget = (key: string) => {
    slots -= isolated.get(key)?.receipts.size ?? 0;
    isolated.delete(key);
  };
  const remove = (entry: LedgerEntry) => {
    if (!pending.delete(entry.key)) return;
    bytes -= entry.bytes;
    slots -= entry.sinks.length;
  };
  /** Keeps what must not be forgotten of a frame that is about to be dropped. */
  const keepUncertain = (entry: LedgerEntry) => {
    const record = isolate(entry);
    if (record === undefined) return;
    forget(record.key);
    isolated.set(record.key, record);
    slots += record.receipts.size;
  };
  const drop = (entry: LedgerEntry) => {
    remove(entry);
    entry.isDropped = true;
  };
  return {
    pending: pending as ReadonlyMap<string, LedgerEntry>,
    isolated: isolated as ReadonlyMap<string, IsolatedReceipts>,
    get pendingBytes() {
      return bytes;
    },
    /** One for each effect of a pending frame and for each receipt of an isolated one. */
    get slots() {
      return slots;
    },
    /** Numbers everything that happens in the ledger, one after another. */
    nextOrdinal: () => ++ordinal,
    /** Effects of which nobody knows whether they happened. */
    unknownSinks: () => [...new Set([...pending.values(), ...isolated.values()].flatMap(unknownSinksOf))],
    add(entry: LedgerEntry) {
      pending.set(entry.key, entry);
      bytes += entry.bytes;
      slots += entry.sinks.length;
    },
    /** The cursor passes what is done, up to the first frame that is not. */
    commit(run: EngineRun) {
      for (const entry of pending.values()) {
        if (!entry.complete || (run.barrier !== undefined && entry.identity.ordinal >= run.barrier)) return;
        remove(entry);
        const { seq } = entry.identity;
        if (seq !== undefined) advance(run, seq);
      }
    },
    /** Takes a frame out that is under way; what still runs of it changes nothing more. */
    drop,
    /** The same for all, keeping what is uncertain of those that `isKept` names. */
    dropAll(isKept: (entry: LedgerEntry) => boolean = () => true) {
      for (const entry of pending.values()) {
        if (isKept(entry)) keepUncertain(entry);
        drop(entry);
      }
    },
    /** Forgets dropped frames whose outcome is known and that the state of a run contains up to a cursor. */
    forgetThrough(boot: string | null, cursor: number) {
      for (const record of isolated.values()) {
        const isCovered = record.boot !== boot || (record.seq !== undefined && record.seq <= cursor);
        if (isCovered && unknownSinksOf(record).length === 0) forget(record.key);
      }
    },
  };
}
