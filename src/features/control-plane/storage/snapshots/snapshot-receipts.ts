// Receipts: proof that a commit is still the stored state, and a hold on its facts until the last holder lets go.
import type { SnapshotReceipt } from '../model/snapshot-change';
import { entryIdOf, protectedEntryIdOf, sameCursor, sameReference } from '../model/snapshot-format';
import type { CheckpointCursor, SnapshotManifest, SnapshotReference, SnapshotSelection } from '../model/snapshot-format';
import type { CheckpointObservation } from './checkpoint-observation';
import type { SnapshotCleaner } from './snapshot-cleaner';
import type { SnapshotCoordinator } from './snapshot-coordinator';
import { ownerPublication, retireUnusedOwners } from './snapshot-publisher';

interface ReceiptDiagnostics {
  readonly owners: number;
  readonly receipts: number;
  readonly referenceLeases: number;
  readonly entryLeases: number;
}

export interface SnapshotReceipts {
  /** The new receipt comes with one hold, which belongs to the caller. */
  issue(manifest: SnapshotManifest, changes: SnapshotReceipt['changes'], retain: readonly SnapshotSelection[]): SnapshotReceipt;
  /** Adds a hold; false when all holds went before. */
  retainReceipt(receipt: SnapshotReceipt): boolean;
  releaseReceipt(receipt: SnapshotReceipt): void;
  /** Whether the facts that are asked for, or all of the receipt's, and the cursor are still the stored ones. */
  isReceiptCurrent(receipt: SnapshotReceipt, ownerKey: string, wanted?: readonly SnapshotSelection[], cursor?: CheckpointCursor): boolean;
  receiptDiagnostics(): ReceiptDiagnostics;
}

export function createSnapshotReceipts(
  shared: SnapshotCoordinator,
  cleaner: SnapshotCleaner,
  observe: () => CheckpointObservation,
): SnapshotReceipts {
  return {
    issue(manifest, changes, retain) {
      const owner = ownerPublication(shared, manifest.ownerKey);
      const references: SnapshotReference[] = [];
      const leases: (() => void)[] = [];
      for (const [id, selection] of new Map(retain.map((one) => [entryIdOf(one), one]))) {
        leases.push(shared.entryLeases.take(protectedEntryIdOf(manifest.ownerKey, selection)));
        const reference = manifest.entries[id];
        if (reference === undefined) continue;
        references.push(reference);
        leases.push(shared.referenceLeases.take(reference.storageKey));
      }
      const receipt: SnapshotReceipt = { manifest, version: owner.version, changes };
      shared.receipts.set(receipt, { owner, failureEpoch: owner.failureEpoch, references, leases, holds: 1 });
      owner.receipts++;
      shared.receiptCount++;
      return receipt;
    },

    retainReceipt(receipt) {
      const hold = shared.receipts.get(receipt);
      if (hold === undefined || hold.holds === 0) return false;
      hold.holds++;
      return true;
    },

    releaseReceipt(receipt) {
      const hold = shared.receipts.get(receipt);
      if (hold === undefined || hold.holds === 0 || --hold.holds > 0) return;
      for (const release of hold.leases) release();
      const current = shared.manifests.get(receipt.manifest.ownerKey)?.content;
      for (const reference of hold.references) {
        const isNamed = current?.entries[entryIdOf(reference)]?.storageKey === reference.storageKey;
        if (!isNamed && !shared.referenceLeases.has(reference.storageKey)) cleaner.queueCleanup(reference, observe());
      }
      hold.owner.receipts--;
      shared.receiptCount--;
      retireUnusedOwners(shared);
    },

    isReceiptCurrent(receipt, ownerKey, wanted, cursor) {
      const hold = shared.receipts.get(receipt);
      if (hold === undefined || hold.holds === 0) return false;
      const manifest = shared.manifests.get(ownerKey)?.content;
      const isTrusted = hold.owner.failureEpoch === hold.failureEpoch && shared.owners.get(ownerKey) === hold.owner;
      if (!isTrusted || manifest === undefined) return false;
      if (cursor !== undefined && !(sameCursor(manifest.cursor, cursor) && sameCursor(receipt.manifest.cursor, cursor))) return false;
      const ids = wanted?.map(entryIdOf) ?? Object.keys(receipt.manifest.entries);
      return ids.every((id) => sameReference(receipt.manifest.entries[id], manifest.entries[id]));
    },

    receiptDiagnostics: () => ({
      owners: shared.owners.size,
      receipts: shared.receiptCount,
      referenceLeases: shared.referenceLeases.size,
      entryLeases: shared.entryLeases.size,
    }),
  };
}
