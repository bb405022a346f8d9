// One running generation: the store with its domains, the only way to change it, and every service wired to the others.
//
// It ends once: when it is disposed, when a start step fails, or when a change of the store fails half way.
import { createStore } from 'zustand/vanilla';
import { codedError } from '../../../../lib/coded-error';
import { startJob } from '../../../../lib/job';
import type { AccountClient } from '../clients/account-client';
import { roadForFiles } from '../connection/model/road-for-files';
import { createInitialData } from '../core/initial-data';
import { createRuntimeConfigDefaults, createRuntimeConfigNormalizer, validateRuntimeConfigMirrors } from '../core/runtime-config';
import { copyInitialData } from '../core/seed';
import type { RuntimeData } from '../core/state';
import { createReadEpochService } from '../realtime/read-epoch-service';
import { buildActions, type RuntimeActions } from './actions';
import { createNativeActivityGates } from './activity-gates';
import { createCalls } from './calls';
import type { Core, Reading } from './core';
import type { ProcessServices } from './dependencies';
import { createResources } from './given-up';
import { createRuntimeLifecycle, type Release, type RuntimeLifecycle, type RuntimePhase } from './lifecycle';
import { skippedWhenPassive, START_ORDER } from './start-order';
import { createStateDomains } from './state-domains';
import { createStateIdentity } from './state-identity';
import { createTransitions, isActionConfig } from './transitions';

export interface RuntimeOptions {
  /** Shows saved data and leaves the phone and the network alone. */
  readonly passive?: boolean;
  readonly recoveryAllowed?: () => boolean;
  readonly hydrationAllowed?: () => boolean;
  /** Called once the generation has ended because its state can no longer be trusted. */
  readonly onCommitFault?: (error: unknown) => void;
  /** Default: all of them. */
  readonly services?: (core: Core) => RuntimeActions;
}

export interface OrvoRuntime {
  readonly phase: RuntimePhase;
  /** They throw before the start and after the end. */
  readonly actions: RuntimeActions;
  readonly accountClient: AccountClient;
  getState(): RuntimeData;
  subscribe(listener: (state: RuntimeData, previous: RuntimeData) => void): Release;
  start(): void;
  dispose(): void;
  resourceCounts: RuntimeLifecycle['counts'];
}

export function createOrvoRuntime(deps: ProcessServices, seed: Partial<RuntimeData>, options: RuntimeOptions = {}): OrvoRuntime {
  const lifecycle = createRuntimeLifecycle(deps.platform.clock);
  try {
    return assemble(lifecycle, deps, seed, options);
  } catch (error) {
    lifecycle.dispose();
    throw error;
  }
}

function assemble(lifecycle: RuntimeLifecycle, deps: ProcessServices, seed: Partial<RuntimeData>, options: RuntimeOptions): OrvoRuntime {
  const { clock, signal } = lifecycle;
  const { passive = false, recoveryAllowed = always, hydrationAllowed = recoveryAllowed, onCommitFault, services = buildActions } = options;
  const { logTransportEvent: log } = deps.transportLog;
  const gates = createNativeActivityGates({ ...deps.platform, clock });
  const resources = createResources();
  const calls = createCalls(deps);
  resources.provide('reads', () => calls.readEpochs.rotate().release);
  const roads = createReadEpochService('road_changed');
  resources.provide('carrying', () => roads.rotate().release);
  const active = () => !lifecycle.disposed;

  const domains = createStateDomains({ pcOwner: () => cacheOwner(), now: () => computerNow() });
  const identity = createStateIdentity({ candidateProfile: domains.mobileSync.candidateProfile, resources });
  const runtimeConfigDefaults = createRuntimeConfigDefaults(deps.platform.appConfig);
  const store = createStore(() => createFirstState(createInitialData(runtimeConfigDefaults, domains.sessions.emptyExtras), seed));
  const computerNow = () => clock.wall() + store.getState().computerAheadMs;
  const cacheOwner = () => identity.ownersOf(store.getState()).pcCacheOwner;

  const subscribe: OrvoRuntime['subscribe'] = (listener) =>
    lifecycle.own(
      store.subscribe((state, previous) => {
        if (active()) listener(state, previous);
      }),
    );

  /** Everything that works for somebody stops; a login begun before does not count any more. */
  const captureRetirement = () => {
    identity.authentication.bump();
    return resources.captureAll();
  };

  const submit = createTransitions({
    domains,
    identity,
    resources,
    store,
    active,
    log,
    warn: deps.warn,
    onCommitFault(error) {
      const finish = lifecycle.prepareDispose(captureRetirement);
      return () => {
        try {
          finish();
        } finally {
          onCommitFault?.(error);
        }
      };
    },
  });

  const guardOf = ({ currentReadEpoch }: ReturnType<typeof createReadEpochService>, code: string): Reading => {
    const { id, signal: cancelled } = currentReadEpoch();
    return { ...startJob(() => active() && currentReadEpoch().id === id, code), signal: cancelled };
  };

  const core: Core = {
    deps,
    calls,
    clock,
    computerNow,
    signal,
    log,
    gates,
    runtimeConfigDefaults,
    normalizeConfig: createRuntimeConfigNormalizer(runtimeConfigDefaults),
    domains,
    read: store.getState,
    subscribe,
    submit,
    reading: () => guardOf(calls.readEpochs, 'stale_read_cancelled'),
    captureAssetScope: () => ({ ...guardOf(roads, 'road_changed'), road: roadForFiles(store.getState()) }),
    resources,
    authentication: identity.authentication,
    cacheOwner,
    eventScope: () => identity.ownersOf(store.getState()).realtimeScope,
    active,
    canRecover: () => active() && recoveryAllowed() && gates.canRecover(),
    recoveryAllowed,
    hydrationAllowed,
    onStart(step, hook) {
      if (!passive || !skippedWhenPassive.includes(step)) lifecycle.onStart(hook, START_ORDER.indexOf(step));
    },
    own: lifecycle.own,
  };

  const actions = guardActions(services(core), lifecycle);
  core.onStart('start-stamp', () => {
    deps.timing.storeModuleAt = clock.wall();
    return undefined;
  });

  return {
    get phase() {
      return lifecycle.phase;
    },
    actions,
    accountClient: calls.account,
    getState: store.getState,
    subscribe,
    start() {
      lifecycle.start(captureRetirement);
    },
    dispose() {
      lifecycle.dispose(lifecycle.phase === 'started' ? captureRetirement : undefined);
    },
    resourceCounts: lifecycle.counts,
  };
}

const always = () => true;

function createFirstState(initial: RuntimeData, seed: Partial<RuntimeData>): RuntimeData {
  // Asked of the seed itself: a copy of such a configuration looks like any other.
  if (seed.runtimeConfig !== undefined && isActionConfig(seed.runtimeConfig)) throw codedError('action_config_cannot_enter_store');
  const state = { ...initial, ...copyInitialData(seed) };
  const fault = validateRuntimeConfigMirrors(state, isActionConfig);
  if (fault !== null) throw codedError(fault);
  return state;
}

function guardActions(actions: RuntimeActions, lifecycle: RuntimeLifecycle): RuntimeActions {
  const guarded = Object.entries(actions).map(([name, action]: [string, (...args: readonly never[]) => unknown]) => [
    name,
    (...args: readonly never[]) => {
      if (lifecycle.disposed) throw codedError('runtime_disposed');
      if (lifecycle.phase === 'constructed') throw codedError('runtime_not_started');
      return action(...args);
    },
  ]);
  return Object.fromEntries(guarded) as unknown as RuntimeActions;
}
