// What exists once in the process and outlasts every generation: saved state, snapshots, drafts, the history of the link and whatever
// watches the app at work.
import { appConfig } from '../../../platform/app-config';
import { appState } from '../../../platform/app-state';
import { clock } from '../../../platform/clock';
import { contentCache } from '../../../platform/content-cache';
import { deviceIdentity } from '../../../platform/device-identity';
import { files } from '../../../platform/files';
import { http } from '../../../platform/http';
import { loadOrvoAssetsNative } from '../../../platform/native-assets';
import { nativeProofs } from '../../../platform/native-proofs';
import { randomness } from '../../../platform/random';
import { secureStore } from '../../../platform/secure-store';
import { buildStampOf } from '../core/build-stamp';
import { createDiagnostics } from '../diagnostics/create-diagnostics';
import { createTransportLog } from '../diagnostics/transport-log';
import { createDrafts } from '../prompts/drafts/create-drafts';
import { createDisplaySnapshots } from '../storage/display-snapshots';
import { createRangeCacheOwner } from '../storage/range-cache-owner';
import { createStorageFacade } from '../storage/storage-facade';

export const selectRangeCacheOwner = createRangeCacheOwner(loadOrvoAssetsNative);
export const storage = createStorageFacade({ secureStore, contentCache, files, clock, selectRangeCacheOwner });
export const snapshots = createDisplaySnapshots({
  contentCache,
  clock,
  random: randomness.next,
  nativeProofs,
  buildStamp: buildStampOf(appConfig),
});
export const drafts = createDrafts({
  contentCache,
  files,
  loadAssets: loadOrvoAssetsNative,
  loadOutbox: storage.loadOutbox,
  clock,
  random: randomness.next,
});
export const transportLog = createTransportLog({ clock, load: storage.loadTransportEvents, save: storage.saveTransportEvents });
export const diagnostics = createDiagnostics({
  clock,
  random: randomness.next,
  http,
  files,
  appState,
  appConfig,
  device: deviceIdentity,
  log: transportLog.logTransportEvent,
});
