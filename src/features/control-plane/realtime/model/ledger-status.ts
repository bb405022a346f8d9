import type { Receipt } from './ledger-entry';

export interface Heartbeat {
  readonly connectionGeneration: number;
  readonly boot: string | null;
  readonly seq?: number;
  readonly ordinal: number;
}

/** A baseline that proves the connection alive. */
export interface BaselineProof {
  readonly connectionGeneration: number;
  readonly boot: string;
  readonly seq: number;
  readonly observation: number;
}

export interface LedgerStatus {
  readonly scope: string;
  /** The engine's run; null before it is known. */
  readonly boot: string | null;
  /** The highest number that the engine has announced. */
  readonly advertisedHead: number;
  /** Every event up to here has had all its effects, or the owner has vouched for them. */
  readonly committedCursor: number;
  readonly connectionGeneration: number;
  readonly resyncGeneration: number;
  /** The app's state may lag or miss effects. */
  readonly degraded: boolean;
  readonly untrustedLive: boolean;
  readonly discardedThrough: number;
  readonly admissionBarrierOrdinal?: number;
  readonly lastHeartbeat?: Heartbeat;
  readonly lastBaseline?: BaselineProof;
  readonly lastFrameAt: number;
  readonly pending: number;
  readonly pendingBytes: number;
}

export interface LedgerDiagnostics extends LedgerStatus {
  readonly receipts: number;
  readonly isolatedReceipts: readonly {
    readonly key: string;
    readonly boot: string | null;
    readonly seq: number | undefined;
    readonly ordinal: number;
    readonly sinks: readonly (readonly [id: string, receipt: Receipt])[];
  }[];
  /** Effects of which nobody knows whether they happened. */
  readonly unknownSinks: readonly string[];
}
