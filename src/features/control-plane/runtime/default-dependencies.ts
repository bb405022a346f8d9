// The real world for the app's generations, and the few things that outlast them: saved state and the history of the link.
import { appConfig } from '../../../platform/app-config';
import { appState } from '../../../platform/app-state';
import { clock } from '../../../platform/clock';
import { contentCache } from '../../../platform/content-cache';
import { nativeAssets } from '../../../platform/native-assets';
import { nativeProofs } from '../../../platform/native-proofs';
import { secureStore } from '../../../platform/secure-store';
import { createTransportLog } from '../diagnostics/transport-log';
import { createRangeCacheOwner } from '../storage/range-cache-owner';
import { createStorageFacade } from '../storage/storage-facade';
import type { RuntimeDeps } from './dependencies';
import { startupTiming } from './startup-timing';
import { wireServices } from './wires/wire-services';

const storage = createStorageFacade({ secureStore, contentCache, clock, selectRangeCacheOwner: createRangeCacheOwner(nativeAssets) });
const transportLog = createTransportLog({ clock, load: storage.loadTransportEvents, save: storage.saveTransportEvents });

export const createDefaultRuntimeDeps = (): RuntimeDeps => ({
  platform: { clock, appConfig, appState, proofs: nativeProofs },
  storage,
  transportLog,
  timing: startupTiming,
  wire: wireServices,
});
