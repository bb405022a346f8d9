// What events have made known of sessions that are not open: which of them changed, and which of their prompts were received.
// Kept in memory and written with every checkpoint of the stream.
import { fieldsOf } from '../../../../../lib/json';
import { CHECKPOINT_SELECTIONS } from '../model/checkpoint-selections';
import type { SnapshotWrite } from '../model/snapshot-change';

const MOST_DIRTY = 512;
/** Each save writes them all. A prompt leaves the phone with the event that tells of it, or with one of the next. */
const MOST_RECEIPTS = { sessions: 32, each: 16 };

export interface DirtyFact {
  readonly boot: string;
  readonly seq: number;
  readonly cause: string;
  readonly data?: unknown;
}

export interface ReceiptFact {
  readonly boot: string;
  readonly seq: number;
  readonly receipts: unknown;
  readonly queue: unknown;
}

export interface EventFacts {
  /** The run of the computer's engine whose facts are held. */
  appliedBoot(): string | null;
  /** Forgets everything. */
  resetFacts(boot: string | null): void;
  receiptFact(sessionId: string): ReceiptFact | undefined;
  /** An older fact never replaces a newer one. */
  noteDirty(sessionId: string, fact: DirtyFact): void;
  /** The newest stay. */
  noteReceipts(sessionId: string, fact: ReceiptFact): void;
  /** The computer has deleted the sessions: nobody waits for their prompts. */
  forgetReceipts(sessionIds: readonly string[]): void;
  /** Forgets all dirty facts when there are too many: then everything is read again. */
  capDirtyFacts(): void;
  factUpdates(): readonly [SnapshotWrite, SnapshotWrite];
}

export function createEventFacts(): EventFacts {
  const dirty = new Map<string, DirtyFact>();
  const receipts = new Map<string, ReceiptFact>();
  let applied: string | null = null;
  return {
    appliedBoot: () => applied,
    resetFacts(boot) {
      dirty.clear();
      receipts.clear();
      applied = boot;
    },
    receiptFact: (sessionId) => receipts.get(sessionId),
    noteDirty(sessionId, fact) {
      if (fact.seq >= (dirty.get(sessionId)?.seq ?? -Infinity)) dirty.set(sessionId, fact);
    },
    noteReceipts(sessionId, fact) {
      receipts.delete(sessionId);
      receipts.set(sessionId, {
        ...fact,
        receipts: Object.fromEntries(Object.entries(fieldsOf(fact.receipts)).slice(-MOST_RECEIPTS.each)),
      });
      const [oldest = ''] = receipts.keys();
      if (receipts.size > MOST_RECEIPTS.sessions) receipts.delete(oldest);
    },
    forgetReceipts(sessionIds) {
      for (const id of sessionIds) receipts.delete(id);
    },
    capDirtyFacts() {
      if (dirty.size > MOST_DIRTY) dirty.clear();
    },
    factUpdates: () => [
      { ...CHECKPOINT_SELECTIONS.dirtyFacts, data: Object.fromEntries(dirty), durable: true },
      { ...CHECKPOINT_SELECTIONS.receiptFacts, data: Object.fromEntries(receipts), durable: true },
    ],
  };
}
