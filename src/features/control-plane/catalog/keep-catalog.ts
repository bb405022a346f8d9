// What the phone keeps of each computer's catalogue. It is there to be shown before the computer can be asked.
import { isName, isRecord } from '../../../../lib/json';
import {
  decodeMobileCatalogDisplay,
  decodeMobileModelInfo,
  type MobileCatalogDisplay,
  type MobileModelInfo,
} from '../../../../shared/agent-contract/mobile-sync/catalog';
import { CHECKPOINT_SELECTIONS } from '../storage/model/checkpoint-selections';
import type { SnapshotSelection } from '../storage/model/snapshot-format';
import type { SnapshotCheckpointStore } from '../storage/snapshots/snapshot-checkpoint-store';

export interface ModelList {
  readonly version: string;
  readonly value: readonly MobileModelInfo[];
}

const { catalogBootstrap, catalogModels } = CHECKPOINT_SELECTIONS;
const catalogDiskOwner = (owner: string) => JSON.stringify([owner, 'catalog-v1']);

/** What cannot be read counts as not kept. */
export function createCatalogKeeper(snapshots: SnapshotCheckpointStore, warn: (code: string) => void) {
  const read = async <Value>(
    owner: string,
    { domain, key }: SnapshotSelection,
    decode: (data: unknown, savedAt: number) => Value,
  ): Promise<Value | undefined> => {
    try {
      const fact = await snapshots.load(catalogDiskOwner(owner), domain, key);
      return fact === null ? undefined : decode(fact.data, fact.savedAt);
    } catch {
      warn('catalog_cache_unavailable');
      return undefined;
    }
  };
  const write = async (owner: string, { domain, key }: SnapshotSelection, data: unknown) => {
    try {
      await snapshots.commit(catalogDiskOwner(owner), [{ domain, key, data }], { isCopy: true });
    } catch {
      warn('catalog_persist_failed');
    }
  };
  return {
    loadDisplay: (owner: string) => read(owner, catalogBootstrap, (data, at) => ({ display: decodeMobileCatalogDisplay(data), at })),
    loadModels: (owner: string) =>
      read(owner, catalogModels, (data): ModelList => {
        if (!isRecord(data) || !isName(data['version']) || !Array.isArray(data['value'])) throw new Error('catalog_cache_invalid');
        return { version: data['version'], value: data['value'].map(decodeMobileModelInfo) };
      }),
    saveDisplay: (owner: string, display: MobileCatalogDisplay) => write(owner, catalogBootstrap, display),
    saveModels: (owner: string, models: ModelList) => write(owner, catalogModels, models),
  };
}
