// What the ledger remembers of frames: those under way, and those it had to drop while their effects were uncertain.
import type { EventFrame, EventSink, FrameIdentity } from './event-sink';

/** "unknown": the effect may have happened or not. */
export type Receipt = 'inflight' | 'success' | 'unknown';

export interface LedgerEntry {
  readonly key: string;
  readonly bytes: number;
  readonly frame: EventFrame;
  readonly identity: FrameIdentity;
  readonly sinks: readonly EventSink[];
  readonly receipts: Map<string, Receipt>;
  /** Every effect has happened. */
  complete: boolean;
  hasFailed: boolean;
  /** Nothing that still runs of it changes anything more. */
  isDropped: boolean;
  running: Promise<void> | undefined;
}

export function createEntry(
  key: string,
  bytes: number,
  frame: EventFrame,
  sinks: readonly EventSink[],
  identity: Omit<FrameIdentity, 'isWanted'>,
): LedgerEntry {
  const entry: LedgerEntry = {
    key,
    bytes,
    frame,
    sinks,
    identity: { ...identity, isWanted: () => !entry.isDropped },
    receipts: new Map(),
    complete: false,
    hasFailed: false,
    isDropped: false,
    running: undefined,
  };
  return entry;
}

export interface IsolatedReceipts {
  readonly key: string;
  readonly boot: string | null;
  readonly seq: number | undefined;
  readonly ordinal: number;
  readonly receipts: ReadonlyMap<string, Receipt>;
}

/** What must outlive a dropped frame: effects that may not run again, and those of which nobody knows. */
export function isolate({ key, identity, sinks, receipts }: LedgerEntry): IsolatedReceipts | undefined {
  const kept = new Map<string, Receipt>();
  for (const { id, idempotent } of sinks) {
    const receipt = receipts.get(id);
    if (receipt === undefined || (idempotent && receipt !== 'unknown')) continue;
    kept.set(id, receipt === 'inflight' ? 'unknown' : receipt);
  }
  const { boot, seq, ordinal } = identity;
  return kept.size === 0 ? undefined : { key, boot, seq, ordinal, receipts: kept };
}

/** Nothing that still runs of a frame changes anything more. True when an effect that may happen only once was under way. */
export function abandon(entry: LedgerEntry): boolean {
  entry.isDropped = true;
  const cut = entry.sinks.filter(({ id, idempotent }) => !idempotent && entry.receipts.get(id) === 'inflight');
  for (const { id } of cut) entry.receipts.set(id, 'unknown');
  return cut.length > 0;
}

export const unknownSinksOf = ({ receipts }: Pick<IsolatedReceipts, 'receipts'>): readonly string[] =>
  Array.from(receipts).flatMap(([id, receipt]) => (receipt === 'unknown' ? [id] : []));

/** Whether an effect that may happen only once has not even begun. */
export const hasEffectToCome = ({ sinks, receipts }: LedgerEntry) => sinks.some(({ id, idempotent }) => !idempotent && !receipts.has(id));

/** Whether an owner's word can stand for the frame: nothing of it that may not run again is open. */
export const canBeVouchedFor = ({ sinks, receipts }: LedgerEntry) =>
  sinks.every(({ id, idempotent }) => idempotent || receipts.get(id) === 'success');
