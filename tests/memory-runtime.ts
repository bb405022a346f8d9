// The world around a runtime, in memory: saved values lie in two maps that a later process may take over.
import { createManualClock, type ManualClock } from '../lib/manual-clock';
import { createMemoryAppConfig } from '../src/platform/app-config/memory';
import { createMemoryAppState } from '../src/platform/app-state/memory';
import { createMemoryContentCache } from '../src/platform/content-cache/memory';
import { createMemorySecureStore } from '../src/platform/secure-store/memory';
import { createTransportLog } from '../src/features/control-plane/diagnostics/transport-log';
import type { RuntimeDeps } from '../src/features/control-plane/runtime/dependencies';
import { wireServices } from '../src/features/control-plane/runtime/wires/wire-services';
import { createStorageFacade } from '../src/features/control-plane/storage/storage-facade';

export interface MemoryRuntime {
  readonly deps: RuntimeDeps;
  readonly clock: ManualClock;
  /** What the secure store holds. */
  readonly saved: Map<string, string>;
}

export function createMemoryRuntime(saved = new Map<string, string>(), changes: Partial<RuntimeDeps> = {}): MemoryRuntime {
  const clock = createManualClock();
  const storage = createStorageFacade({
    secureStore: createMemorySecureStore(saved),
    contentCache: createMemoryContentCache(),
    clock,
    selectRangeCacheOwner: () => Promise.resolve(),
  });
  const appConfig = createMemoryAppConfig({ accountBaseUrl: 'https://account.test', serverBaseUrl: 'https://server.test' });
  const deps: RuntimeDeps = {
    platform: { clock, appConfig, appState: createMemoryAppState(), proofs: null },
    storage,
    transportLog: createTransportLog({ clock, load: storage.loadTransportEvents, save: storage.saveTransportEvents }),
    timing: {},
    wire: wireServices,
    ...changes,
  };
  return { deps, clock, saved };
}
