// The real world for the app's generations.
import { appConfig } from '../../../platform/app-config';
import { appState } from '../../../platform/app-state';
import { clock } from '../../../platform/clock';
import { nativeProofs } from '../../../platform/native-proofs';
import type { RuntimeDeps } from './dependencies';
import { storage, transportLog } from './process-services';
import { startupTiming } from './startup-timing';
import { wireServices } from './wires/wire-services';

export const createDefaultRuntimeDeps = (): RuntimeDeps => ({
  platform: { clock, appConfig, appState, proofs: nativeProofs },
  storage,
  transportLog,
  timing: startupTiming,
  wire: wireServices,
});
