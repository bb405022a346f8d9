// One generation in memory, started and without services: for tests that build one service and stand in for its neighbours.
import type { RuntimeData } from '../src/features/control-plane/core/state';
import type { RuntimeActions } from '../src/features/control-plane/runtime/actions';
import type { Core } from '../src/features/control-plane/runtime/core';
import { createOrvoRuntime } from '../src/features/control-plane/runtime/create-runtime';
import type { ProcessServices } from '../src/features/control-plane/runtime/dependencies';
import { createMemoryRuntime, type Surroundings } from './memory-runtime';

/** Signed in, with a computer that answers through the tunnel. */
export const connectedSeed = {
  accountUser: { id: '7', name: '林晓禾', email: '13800138001' },
  accountAccessToken: 'account-token',
  accessToken: 'account-token',
  connectionState: 'connected',
  selectedDeviceId: 'pc-1',
  deviceSelectionState: 'selected',
  hydrated: true,
  runtimeConfig: {
    environment: 'test',
    accountBaseUrl: 'https://account.test',
    serverBaseUrl: 'https://server.test',
    deviceId: 'pc-1',
    pcBaseUrl: '',
    workspacePath: '/home/orvo',
  },
} as const satisfies Partial<RuntimeData>;

interface CoreWorld {
  readonly seed?: Partial<RuntimeData>;
  readonly changes?: (deps: ProcessServices) => Partial<ProcessServices>;
  readonly surroundings?: Surroundings;
  /** Builds what is tested, before the generation starts. */
  readonly build?: (core: Core) => void;
}

export function openCore({ seed = {}, changes = () => ({}), surroundings, build }: CoreWorld = {}) {
  const { deps, clock, saved } = createMemoryRuntime(undefined, {}, surroundings);
  let core: Core | undefined;
  const runtime = createOrvoRuntime({ ...deps, ...changes(deps) }, seed, {
    services(given) {
      core = given;
      build?.(given);
      return {} as RuntimeActions;
    },
  });
  runtime.start();
  if (core === undefined) throw new Error('the core was not built');
  return { core, clock, saved, runtime, read: runtime.getState };
}
