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

/** A text that this process has written or read, and what it says: as long as it is the same, it need not be parsed again. */
export interface Known<Content> {
  readonly text: string;
  readonly content: Content;
}

/** What commits know of the storage. */
interface StoredState {
  /** The checkpoints in force, by owner. */
  readonly manifests: Map<string, Known<SnapshotManifest>>;
  /**
   * The facts that were written and read back, or read and found whole, by storage key. They never change, so that a commit
   * need not read them again and costs what it changes. Any doubt empties this.
   */
  readonly facts: Map<string, SnapshotReference>;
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
  /** Facts that are certainly gone, although the index may still list them. */
  readonly deleted: Map<string, SnapshotReference>;
  readonly stored: StoredState;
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
    deleted: new Map(),
    stored: { manifests: new Map(), facts: new Map() },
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
export function distrust({ owners, stored }: SnapshotCoordinator, ownerKey: string): void {
  stored.manifests.delete(ownerKey);
  stored.facts.clear();
  const record = owners.get(ownerKey);
  if (record !== undefined) record.failureEpoch++;
}
