// All small state that outlives the app, by what it means. Where and under which key it lies is known here and below only.
import type { Clock } from '../../../../lib/clock';
import type { ContentCache } from '../../../platform/content-cache/port';
import type { Files } from '../../../platform/files/port';
import type { SecureStore } from '../../../platform/secure-store/port';
import { createAccountRecords } from './account-records';
import { createAppPageStateStorage } from './app-page-state-storage';
import { createAppShelf } from './app-shelf';
import { createChatDefaults } from './chat-defaults';
import { createCloudSessionStorages } from './cloud-session-storage';
import { createConnectionRecords } from './connection-records';
import { ContentCacheStore } from './content-cache-store';
import { createAppData } from './create-app-data-kv';
import { forgetCopies } from './forget-copies';
import { createOutboxStore } from './outbox-store';
import { createPendingInvite } from './pending-invite';
import { createPreferences } from './preferences';
import { SecureStoreRaw } from './secure-store-raw';
import { createShareGrants } from './share-grants';
import { createSpeedRecords } from './speed-records';
import { createWorkHistoryStorage } from './work-history-storage';

interface StorageDeps {
  readonly secureStore: SecureStore;
  readonly contentCache: ContentCache;
  readonly files: Files;
  readonly clock: Pick<Clock, 'wall'>;
}

export type StorageFacade = ReturnType<typeof createStorageFacade>;

export function createStorageFacade({ secureStore, contentCache, files, clock }: StorageDeps) {
  const store = new ContentCacheStore(contentCache, new SecureStoreRaw(secureStore));
  const accounts = createAccountRecords(secureStore);
  const { createAppDataKv, forgetAppCaches } = createAppData(files, contentCache.takeTurn);
  const { forgetKnownDevices, ...accountRecords } = accounts;
  const { forgetApps, ...appShelf } = createAppShelf({ store, clock });
  const takeFavoritesTurn = <T>(scope: string, work: () => Promise<T>) => contentCache.takeTurn(`favorites.${scope}`, work);
  return {
    ...accountRecords,
    /** For work that reads the saved login and then writes it: one page of the app after another. */
    takeAccountTurn: <T>(work: () => Promise<T>) => contentCache.takeTurn('account-session', work),
    /** The same for an account's favourites. */
    takeFavoritesTurn,
    ...createPreferences(store, contentCache.takeTurn),
    ...createChatDefaults(secureStore),
    ...createConnectionRecords(store, clock),
    ...createPendingInvite(store),
    ...createShareGrants(store),
    takeGrantsTurn: <T>(work: () => Promise<T>) => contentCache.takeTurn('share-grants', work),
    ...createSpeedRecords(createAppDataKv('orvo-host', '')),
    ...createOutboxStore(store, contentCache.takeTurn),
    ...appShelf,
    ...createAppPageStateStorage({ files, clock }),
    createAppDataKv,
    workHistoryStorage: (owner: string) => createWorkHistoryStorage(store, owner, contentCache.listContentCacheKeys),
    cloudSessionStorage: createCloudSessionStorages(store),
    /** `scope` of the account that leaves: its environment and id, joined by a dot. */
    async forgetCopies(scope: string) {
      await forgetAppCaches();
      await takeFavoritesTurn(scope, () => forgetApps(scope));
      await forgetKnownDevices();
      await forgetCopies(contentCache, files);
    },
    deleteSessionPageCache: (sessionId: string) => store.delete(`orvo.mobile.session-page.${sessionId}`),
    /** Moves what an older version kept elsewhere; answers how many records there were. */
    migrateContentCache: () => store.migrate(),
  };
}
