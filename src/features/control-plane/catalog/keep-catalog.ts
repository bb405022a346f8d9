// What the phone keeps of each computer's catalogue. It is there to be shown before the computer can be asked.
import { isName, isRecord } from '../../../../lib/json';
import {
  decodeMobileCatalogDisplay,
  decodeMobileModelInfo,
  type MobileCatalogDisplay,
  type MobileModelInfo,
} from '../../../../shared/agent-contract/mobile-sync/catalog';
import type { DisplaySnapshots } from '../storage/display-snapshots';

export interface ModelList {
  readonly version: string;
  readonly value: readonly MobileModelInfo[];
}

const DOMAIN = 'catalog';
const placeOf = (owner: string) => JSON.stringify([owner, 'catalog-v1']);

/** What cannot be read counts as not kept. */
export function createCatalogKeeper(
  { loadDisplaySnapshot: load, saveDisplaySnapshot: save }: DisplaySnapshots,
  warn: (code: string) => void,
) {
  const read = async <Value>(owner: string, key: string, decode: (data: unknown, savedAt: number) => Value): Promise<Value | undefined> => {
    try {
      const fact = await load(placeOf(owner), DOMAIN, key);
      return fact === null ? undefined : decode(fact.data, fact.savedAt);
    } catch {
      warn('catalog_cache_unavailable');
      return undefined;
    }
  };
  const write = async (owner: string, key: string, data: unknown) => {
    try {
      await save(placeOf(owner), DOMAIN, key, data);
    } catch {
      warn('catalog_persist_failed');
    }
  };
  return {
    loadDisplay: (owner: string) => read(owner, 'bootstrap-v1', (data, at) => ({ display: decodeMobileCatalogDisplay(data), at })),
    loadModels: (owner: string) =>
      read(owner, 'models-v1', (data): ModelList => {
        if (!isRecord(data) || !isName(data['version']) || !Array.isArray(data['value'])) throw new Error('catalog_cache_invalid');
        return { version: data['version'], value: data['value'].map(decodeMobileModelInfo) };
      }),
    saveDisplay: (owner: string, display: MobileCatalogDisplay) => write(owner, 'bootstrap-v1', display),
    saveModels: (owner: string, models: ModelList) => write(owner, 'models-v1', models),
  };
}
