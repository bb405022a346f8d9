// What exists once in the process and outlasts every generation: saved state, snapshots and the history of the link.
import { appConfig } from '../../../platform/app-config';
import { clock } from '../../../platform/clock';
import { contentCache } from '../../../platform/content-cache';
import { loadOrvoAssetsNative } from '../../../platform/native-assets';
import { nativeProofs } from '../../../platform/native-proofs';
import { randomness } from '../../../platform/random';
import { secureStore } from '../../../platform/secure-store';
import { buildStampOf } from '../core/build-stamp';
import { createTransportLog } from '../diagnostics/transport-log';
import { createDisplaySnapshots } from '../storage/display-snapshots';
import { createRangeCacheOwner } from '../storage/range-cache-owner';
import { createStorageFacade } from '../storage/storage-facade';

export const selectRangeCacheOwner = createRangeCacheOwner(loadOrvoAssetsNative);
export const storage = createStorageFacade({ secureStore, contentCache, clock, selectRangeCacheOwner });
export const snapshots = createDisplaySnapshots({
  contentCache,
  clock,
  random: randomness.next,
  nativeProofs,
  buildStamp: buildStampOf(appConfig),
});
export const transportLog = createTransportLog({ clock, load: storage.loadTransportEvents, save: storage.saveTransportEvents });
