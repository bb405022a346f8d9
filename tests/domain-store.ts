// A store with the real engine, domains and owners, and nothing behind them.
import { createStore } from 'zustand/vanilla';
import { createManualClock } from '../lib/manual-clock';
import { createStateTransition } from '../lib/transition';
import type { IdentityRule, Locals, TransitionContext } from '../lib/transition';
import { createInitialData } from '../src/features/control-plane/core/initial-data';
import { createOwnerProjector, createOwnerScope } from '../src/features/control-plane/core/owner-scope';
import type { OwnerProjection } from '../src/features/control-plane/core/owner-scope';
import { validateRuntimeConfigMirrors } from '../src/features/control-plane/core/runtime-config';
import type { RuntimeConfig } from '../src/features/control-plane/core/runtime-config';
import { ALL_DATA_PATHS } from '../src/features/control-plane/core/state';
import type { RuntimeData } from '../src/features/control-plane/core/state';
import type { IdentityLayer } from '../src/features/control-plane/core/state-domain';
import { createStateDomains } from '../src/features/control-plane/runtime/state-domains';

export const testConfig: RuntimeConfig = {
  environment: 'production',
  accountBaseUrl: 'https://account.test',
  serverBaseUrl: 'https://server.test',
  deviceId: '',
  pcBaseUrl: '',
  workspacePath: '',
};

export function createDomainStore(seed: Partial<RuntimeData> = {}) {
  const clock = createManualClock();
  const scope = createOwnerScope();
  const project = createOwnerProjector();
  const events = { scope: null as string | null };
  const domains = createStateDomains({
    cursorScope: () => events.scope,
    pcOwner: () => scope.peekLastApplied().pcCacheOwner,
    now: clock.wall,
  });
  const store = createStore<RuntimeData>(() => ({ ...createInitialData(testConfig, domains.sessions.emptyExtras), ...seed }));

  const ownersOf = ({ runtimeConfig, accountUser }: RuntimeData, locals: Locals) =>
    project(runtimeConfig, accountUser?.id ?? null, domains.mobileSync.candidateProfile(locals) ? 'mobile-sync-v1' : 'mobile-slim');
  const rule = (layer: IdentityLayer, owner: keyof OwnerProjection): IdentityRule<RuntimeData, IdentityLayer> => ({
    layer,
    of: (state, locals) => ownersOf(state, locals)[owner],
    lastApplied: () => scope.peekLastApplied()[owner],
  });
  const apply = ({ after, local }: Pick<TransitionContext<RuntimeData, IdentityLayer>, 'after' | 'local'>) => {
    scope.commitPrepared(scope.prepare(ownersOf(after, local)));
    domains.applyLocal(local);
  };
  apply({ after: store.getState(), local: new Map() });

  const engine = createStateTransition<RuntimeData, IdentityLayer>({
    domains: domains.registrations,
    expectedFields: ALL_DATA_PATHS,
    identities: [
      rule('account', 'deviceChoiceOwner'),
      rule('pc', 'pcCacheOwner'),
      rule('workspace', 'workspaceSnapshotOwner'),
      rule('realtimeScope', 'realtimeScope'),
      { layer: 'activeSession', of: ({ activeSessionId }) => activeSessionId, lastApplied: () => null },
    ],
    read: store.getState,
    set(state) {
      store.setState(state, true);
    },
    current: () => true,
    validate: ({ after }) => validateRuntimeConfigMirrors(after, () => false),
    fenceAndCapture: () => undefined,
    applyLocal: apply,
    afterCommit: () => undefined,
    onCommitFault(error) {
      throw error;
    },
    onError(error) {
      throw error;
    },
  });
  return { domains, engine, store, clock, events, read: store.getState, submit: engine.submit };
}
