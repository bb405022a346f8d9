// What exists once in the process and outlasts every generation: saved state, snapshots and the history of the link.
import { clock } from '../../../platform/clock';
import { contentCache } from '../../../platform/content-cache';
import { nativeAssets } from '../../../platform/native-assets';
import { secureStore } from '../../../platform/secure-store';
import { createTransportLog } from '../diagnostics/transport-log';
import { createRangeCacheOwner } from '../storage/range-cache-owner';
import { createStorageFacade } from '../storage/storage-facade';

export const selectRangeCacheOwner = createRangeCacheOwner(nativeAssets);
export const storage = createStorageFacade({ secureStore, contentCache, clock, selectRangeCacheOwner });
export const transportLog = createTransportLog({ clock, load: storage.loadTransportEvents, save: storage.saveTransportEvents });
