// What a caller asks of a commit, and what it gets back as proof.
import type { CheckpointCursor, SnapshotManifest, SnapshotSelection } from './snapshot-format';

export interface SnapshotWrite extends SnapshotSelection {
  /** Any JSON value. */
  readonly data: unknown;
  /** Once durable, a fact stays so until it is removed. */
  readonly durable?: boolean;
}

interface SnapshotRemoval extends SnapshotSelection {
  readonly remove: true;
}

export type SnapshotChange = SnapshotWrite | SnapshotRemoval;

export const isRemoval = (change: SnapshotChange): change is SnapshotRemoval => 'remove' in change;

export interface SnapshotCommitOptions {
  /** Null takes the cursor away; absent keeps it, unless something is removed. */
  readonly cursor?: CheckpointCursor | null;
  /** The facts that the receipt keeps alive until it is released. */
  readonly retain?: readonly SnapshotSelection[];
  /**
   * Whether all that the owner has can be had again: then what is damaged or too large gives way, instead of failing this commit and
   * all that follow.
   */
  readonly isCopy?: boolean;
}

/** Stands for one published checkpoint. Compared by identity; whoever holds it must release it. */
export interface SnapshotReceipt {
  readonly manifest: SnapshotManifest;
  readonly version: number;
  readonly changes: readonly (SnapshotSelection & { readonly remove?: true })[];
}
