// The store as the app has it, with its domains and owners, and nothing behind them.
import { createStore } from 'zustand/vanilla';
import { createManualClock } from '../lib/manual-clock';
import type { Command } from '../lib/transition';
import { createInitialData } from '../src/features/control-plane/core/initial-data';
import type { RuntimeConfig } from '../src/features/control-plane/core/runtime-config';
import type { RuntimeData } from '../src/features/control-plane/core/state';
import { createResources } from '../src/features/control-plane/runtime/given-up';
import { createStateDomains } from '../src/features/control-plane/runtime/state-domains';
import { createStateIdentity } from '../src/features/control-plane/runtime/state-identity';
import { createTransitions } from '../src/features/control-plane/runtime/transitions';

/**
 * Holds no computer: the device, its address and the workspace are empty strings. A test that
 * needs one has to name it in the seed of the store.
 */
export const testConfig: RuntimeConfig = {
  environment: 'production',
  accountBaseUrl: 'https://account.test',
  serverBaseUrl: 'https://server.test',
  deviceId: '',
  pcBaseUrl: '',
  workspacePath: '',
};

/**
 * The parts refer to each other in a circle. The domains are built first, but `pcOwner` reads
 * `identity` and `store`, which are declared below it. That works because it is a function called
 * later; a call while `createStateDomains` still runs would throw a ReferenceError.
 */
export function createDomainStore(seed: Partial<RuntimeData> = {}) {
  const clock = createManualClock();
  const domains = createStateDomains({
    pcOwner: () => identity.ownersOf(store.getState()).pcCacheOwner,
    now: clock.wall,
  });
  const resources = createResources();
  const identity = createStateIdentity({ candidateProfile: domains.mobileSync.candidateProfile, resources });
  // The seed is spread last and only one level deep: a field given there replaces the whole
  // initial value, nested records included.
  const store = createStore<RuntimeData>(() => ({ ...createInitialData(testConfig, domains.sessions.emptyExtras), ...seed }));
  const submit = createTransitions({
    domains,
    identity,
    resources,
    store,
    active: () => true,
    log: () => undefined,
    // Throws the error that it is handed, so that a test does not pass over it in silence.
    warn(_, error) {
      throw error;
    },
    onCommitFault: () => () => undefined,
  });
  // Commands given side by side go to the transitions as one list, in one call.
  return { domains, store, clock, read: store.getState, submit: (...commands: readonly Command[]) => submit(commands) };
}
