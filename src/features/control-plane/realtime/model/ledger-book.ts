import { isolate } from './ledger-entry';
import type { IsolatedReceipts, LedgerEntry } from './ledger-entry';

/** The frames of a ledger, in the order in which they came, with running sums of what they take. */
export function createLedgerBook() {
  const pending = new Map<string, LedgerEntry>();
  const isolated = new Map<string, IsolatedReceipts>();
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
    add(entry: LedgerEntry) {
      pending.set(entry.key, entry);
      bytes += entry.bytes;
      slots += entry.sinks.length;
    },
    remove,
    /** Keeps what must not be forgotten of a frame that is about to be dropped. */
    isolate(entry: LedgerEntry) {
      const record = isolate(entry);
      if (record === undefined) return;
      forget(record.key);
      isolated.set(record.key, record);
      slots += record.receipts.size;
    },
    forget,
  };
}
