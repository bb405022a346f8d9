// One runtime generation's hold on the snapshot store: its protections and its receipts. All of it ends with the generation.
import { codedError } from '../../../../../lib/coded-error';
import { createScope } from '../../../../../lib/scope';
import type { SnapshotChange, SnapshotCommitOptions, SnapshotReceipt } from '../model/snapshot-change';
import { controlSnapshotOwner } from '../model/snapshot-format';
import type { SnapshotSelection } from '../model/snapshot-format';
import type { SnapshotCheckpointStore } from '../snapshots/snapshot-checkpoint-store';
import { protectionRegistryOf } from './protection-registry';
import type { ProtectionRegistration } from './protection-registry';

/** A place for one value together with a hold on its receipt. */
export interface ReceiptSlot<Value> {
  current(): Value | null;
  /** Answers what is held now: nothing when the store no longer knows the value's receipt. */
  replace(value: Value | null): Value | null;
  /** Empties the slot at once; the result gives the hold back. */
  detach(): () => void;
  clear(): void;
}

export interface CheckpointPersistence {
  /** The facts that keep the app in step with a computer, by the computer's bare owner key. */
  loadControl(ownerKey: string, domain: string, key: string): ReturnType<SnapshotCheckpointStore['load']>;
  /** All that is wanted and exists, with the cursor; null before the first commit. */
  loadControls(ownerKey: string, wanted: readonly SnapshotSelection[]): ReturnType<SnapshotCheckpointStore['loadCheckpointContents']>;
  saveControl(ownerKey: string, domain: string, key: string, data: unknown): ReturnType<SnapshotCheckpointStore['save']>;
  commitControl(
    ownerKey: string,
    updates: readonly SnapshotChange[],
    options?: SnapshotCommitOptions,
  ): ReturnType<SnapshotCheckpointStore['commit']>;
  registerProtection(): ProtectionRegistration;
  createReceiptSlot<Value>(receiptOf: (value: Value) => SnapshotReceipt): ReceiptSlot<Value>;
  dispose(): void;
}

export function createCheckpointPersistence(store: SnapshotCheckpointStore): CheckpointPersistence {
  const scope = createScope('checkpoint_persistence_release_failed');
  let disposed = false;
  const requireLive = () => {
    if (disposed) throw codedError('checkpoint_persistence_disposed');
  };

  return {
    loadControl: (ownerKey, domain, key) => store.load(controlSnapshotOwner(ownerKey), domain, key),
    loadControls: (ownerKey, wanted) => store.loadCheckpointContents(controlSnapshotOwner(ownerKey), wanted),
    saveControl: (ownerKey, domain, key, data) => store.save(controlSnapshotOwner(ownerKey), domain, key, data),
    commitControl: (ownerKey, updates, options) => store.commit(controlSnapshotOwner(ownerKey), updates, options),

    registerProtection() {
      requireLive();
      const { replace, release } = protectionRegistryOf(store).register();
      return { replace, release: scope.own(release) };
    },

    createReceiptSlot<Value>(receiptOf: (value: Value) => SnapshotReceipt): ReceiptSlot<Value> {
      requireLive();
      let held: { readonly value: Value; readonly release: () => void } | undefined;
      const hold = (value: Value) => {
        const receipt = receiptOf(value);
        if (!store.retainReceipt(receipt)) return undefined;
        const release = scope.own(() => {
          store.releaseReceipt(receipt);
        });
        return { value, release };
      };
      const slot: ReceiptSlot<Value> = {
        current: () => (disposed ? null : (held?.value ?? null)),
        replace(value) {
          if (disposed) return null;
          // The new hold comes first, so that a value that replaces itself never lets go of its receipt.
          const next = value === null ? undefined : hold(value);
          const release = slot.detach();
          held = next;
          release();
          return slot.current();
        },
        detach() {
          const release = held?.release;
          held = undefined;
          return release ?? (() => undefined);
        },
        clear() {
          slot.detach()();
        },
      };
      return slot;
    },

    dispose() {
      disposed = true;
      scope.close();
    },
  };
}
