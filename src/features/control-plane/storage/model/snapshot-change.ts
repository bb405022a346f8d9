// What a caller asks of a commit, and what it gets back as proof.
import type { CheckpointCursor, SnapshotManifest, SnapshotSelection } from './snapshot-format';

export interface SnapshotWrite extends SnapshotSelection {
  /** Any JSON value. */
  readonly data: unknown;
  /** Once durable, a fact stays so until it is removed. */
  readonly durable?: boolean;
  /** When it is too large to be kept, its older copy goes and the rest of the commit stands. Otherwise the commit fails. */
  readonly dispensable?: boolean;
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
  /** What is damaged of the owner's checkpoint gives way, instead of failing this commit and all that follow: it can be had again. */
  readonly mends?: boolean;
}

/** Stands for one published checkpoint. Compared by identity; whoever holds it must release it. */
export interface SnapshotReceipt {
  readonly manifest: SnapshotManifest;
  readonly version: number;
  readonly changes: readonly (SnapshotSelection & { readonly remove?: true })[];
}
