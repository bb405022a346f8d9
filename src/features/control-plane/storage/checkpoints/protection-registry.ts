// What all runtime generations together want protected in one store. One that retires takes only its own wishes back.
import type { ProtectedEntry } from '../model/checkpoint-selections';
import { checkIdentity, protectedEntryIdOf } from '../model/snapshot-format';
import type { SnapshotCheckpointStore } from '../snapshots/snapshot-checkpoint-store';

interface Protection {
  readonly owners?: readonly string[];
  readonly entries?: readonly ProtectedEntry[];
}

interface ProtectionRegistration {
  /** False once released. An invalid entry fails, and the former protection stays. */
  replace(protection: Protection): boolean;
  release(): void;
}

type ProtectingStore = Pick<SnapshotCheckpointStore, 'protectEntries' | 'protectOwners'>;

interface ProtectionRegistry {
  register(): ProtectionRegistration;
}

const registries = new WeakMap<ProtectingStore, ProtectionRegistry>();

export function protectionRegistryOf(store: ProtectingStore): ProtectionRegistry {
  const registry = registries.get(store) ?? createProtectionRegistry(store);
  registries.set(store, registry);
  return registry;
}

function createProtectionRegistry(store: ProtectingStore): ProtectionRegistry {
  const registrations = new Map<ProtectionRegistration, Protection>();
  let pushed = JSON.stringify([[], []]);

  const push = () => {
    const wishes = [...registrations.values()];
    const owners = [...new Set(wishes.flatMap((wish) => wish.owners ?? []))];
    const all = wishes.flatMap((wish) => wish.entries ?? []);
    const entries = [...new Map(all.map((entry) => [protectedEntryIdOf(entry.owner, entry), entry])).values()];
    const signature = JSON.stringify([owners, entries]);
    if (signature === pushed) return;
    store.protectEntries(entries);
    store.protectOwners(owners);
    pushed = signature;
  };

  return {
    register() {
      const registration: ProtectionRegistration = {
        replace(protection) {
          for (const entry of protection.entries ?? []) checkIdentity(entry.owner, [entry]);
          if (!registrations.has(registration)) return false;
          registrations.set(registration, protection);
          push();
          return true;
        },
        release() {
          if (registrations.delete(registration)) push();
        },
      };
      registrations.set(registration, {});
      return registration;
    },
  };
}
