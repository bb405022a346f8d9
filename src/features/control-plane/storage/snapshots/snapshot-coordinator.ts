// What all snapshot stores on one storage share, so that none of them takes away what another still needs.
import type { SnapshotReceipt } from '../model/snapshot-change';
import { protectedEntryIdOf } from '../model/snapshot-format';
import type { SnapshotManifest, SnapshotReference } from '../model/snapshot-format';
import type { CheckpointObservation } from './checkpoint-observation';
import { createLeases } from './leases';
import type { Leases } from './leases';
import type { SnapshotIO } from './snapshot-io';

/** What this process has published for an owner, kept while somebody holds a receipt. */
export interface OwnerPublication {
  /** Counts the manifests published since this record was made. */
  version: number;
  /** Raised whenever the stored checkpoint may not be the one that was published; older receipts then prove nothing. */
  failureEpoch: number;
  /** Settles when the running publish has ended. */
  publishing: Promise<void> | undefined;
  receipts: number;
}

/** A checkpoint as this process has written or read it: as long as its texts are the same, they need not be parsed again. */
export interface KnownManifest {
  readonly text: string;
  /** Of what has changed since the text was written. */
  readonly changes: string | null;
  readonly written: SnapshotManifest;
  readonly content: SnapshotManifest;
}

/** What a receipt keeps alive. */
interface ReceiptHold {
  readonly owner: OwnerPublication;
  readonly failureEpoch: number;
  readonly references: readonly SnapshotReference[];
  readonly leases: readonly (() => void)[];
  holds: number;
}

export interface SnapshotCoordinator {
  readonly owners: Map<string, OwnerPublication>;
  /** Owners being loaded. */
  readonly readLeases: Leases;
  /** Facts that a receipt holds, by storage key. */
  readonly referenceLeases: Leases;
  /** Facts that a receipt or a running commit holds, by owner, domain and key. */
  readonly entryLeases: Leases;
  /** What must stay, by whoever asks for it: the ids of owner, domain and key. */
  readonly protections: Map<object, ReadonlySet<string>>;
  /** Facts of the running commit, which no manifest names yet. */
  readonly stagedInFlight: Set<string>;
  /** The checkpoints in force, by owner, as far as this process knows. */
  readonly manifests: Map<string, KnownManifest>;
  /** What lay in the storage when this process began is known. */
  isSurveyed: boolean;
  readonly cleanupJobs: Map<string, { readonly reference: SnapshotReference; readonly observation: CheckpointObservation }>;
  cleanupWork: Promise<void> | undefined;
  readonly receipts: WeakMap<SnapshotReceipt, ReceiptHold>;
  receiptCount: number;
  /** Counts the generations made, so that no fact ever gets a key that was used before. */
  generations: number;
}

const coordinators = new WeakMap<SnapshotIO, SnapshotCoordinator>();

export function coordinatorOf(io: SnapshotIO): SnapshotCoordinator {
  const found = coordinators.get(io);
  if (found !== undefined) return found;
  const made: SnapshotCoordinator = {
    owners: new Map(),
    readLeases: createLeases(),
    referenceLeases: createLeases(),
    entryLeases: createLeases(),
    protections: new Map(),
    stagedInFlight: new Set(),
    manifests: new Map(),
    isSurveyed: false,
    cleanupJobs: new Map(),
    cleanupWork: undefined,
    receipts: new WeakMap(),
    receiptCount: 0,
    generations: 0,
  };
  coordinators.set(io, made);
  return made;
}

/** Whether a fact is in use by somebody right now, so that it must not be deleted. */
export function isInUse(shared: SnapshotCoordinator, { storageKey, ownerKey }: SnapshotReference): boolean {
  return shared.stagedInFlight.has(storageKey) || shared.readLeases.has(ownerKey) || shared.referenceLeases.has(storageKey);
}

/** Whether somebody needs a fact, so that it must stay although room is short. */
export function isProtected(shared: SnapshotCoordinator, reference: SnapshotReference): boolean {
  const { storageKey, ownerKey } = reference;
  const entry = protectedEntryIdOf(ownerKey, reference);
  return (
    shared.readLeases.has(ownerKey) ||
    shared.referenceLeases.has(storageKey) ||
    shared.entryLeases.has(entry) ||
    [...shared.protections.values()].some((entries) => entries.has(entry))
  );
}

/** The owner's checkpoint may not be what was published: earlier proofs count no longer. */
export function distrust({ owners, manifests }: SnapshotCoordinator, ownerKey: string): void {
  manifests.delete(ownerKey);
  const record = owners.get(ownerKey);
  if (record !== undefined) record.failureEpoch++;
}
