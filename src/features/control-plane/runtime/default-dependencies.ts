// The real world for the app's generations.
import { appConfig } from '../../../platform/app-config';
import { appState } from '../../../platform/app-state';
import { clock } from '../../../platform/clock';
import { deviceIdentity } from '../../../platform/device-identity';
import { http } from '../../../platform/http';
import { nativeProofs } from '../../../platform/native-proofs';
import { networkInfo } from '../../../platform/network-info';
import { randomness } from '../../../platform/random';
import { createCalls } from './calls';
import type { RuntimeDeps } from './dependencies';
import { diagnostics, drafts, snapshots, storage, transportLog } from './process-services';
import { startupTiming } from './startup-timing';
import { wireServices } from './wires/wire-services';

export const createDefaultRuntimeDeps = (): RuntimeDeps => ({
  platform: { clock, random: randomness.next, appConfig, appState, networkInfo, device: deviceIdentity, proofs: nativeProofs },
  storage,
  snapshots,
  drafts,
  calls: createCalls({ http, clock, random: randomness.next, metering: diagnostics.metering }),
  transportLog,
  diagnostics,
  timing: startupTiming,
  warn(text, error) {
    console.warn(text, error);
  },
  wire: wireServices,
});
