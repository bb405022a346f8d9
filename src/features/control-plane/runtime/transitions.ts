// The one way by which a generation changes its state: through the domains, with everything that a change leaves behind
// stopped before it and released after it.
import { codedError } from '../../../../lib/coded-error';
import { getRequestBudget } from '../../../../lib/request-budget';
import { createStateTransition, type Command, type CommitPhase, type TransitionResult } from '../../../../lib/transition';
import { isPreparedDirectConfig } from '../clients/model/prepared-config';
import { validateRuntimeConfigMirrors, type RuntimeConfig } from '../core/runtime-config';
import { ALL_DATA_PATHS, type RuntimeData } from '../core/state';
import type { IdentityLayer } from '../core/state-domain';
import type { LogTransportEvent } from '../diagnostics/transport-log';
import type { RuntimeDeps } from './dependencies';
import type { Release } from './lifecycle';
import type { Resources } from './resources';
import type { StateDomains } from './state-domains';
import type { StateIdentity } from './state-identity';

interface TransitionDeps {
  readonly domains: StateDomains;
  readonly identity: StateIdentity;
  readonly resources: Resources;
  readonly store: { getState(): RuntimeData; setState(state: RuntimeData, replace: true): void };
  readonly active: () => boolean;
  /** Ends the generation at once; what it answers completes the end once the change has unwound. */
  readonly onCommitFault: (error: unknown) => Release;
  readonly log: LogTransportEvent;
  readonly warn: RuntimeDeps['warn'];
}

const phases: Readonly<Record<CommitPhase, string>> = { release: '释放', fault: '故障处理' };

export type SubmitTransition = (commands: readonly Command[], capture?: () => void) => Promise<TransitionResult>;

/** A configuration made for one action carries that action's limits and must not stay. */
export const isActionConfig = (config: RuntimeConfig) => getRequestBudget(config) !== undefined || isPreparedDirectConfig(config);

export function createTransitions(deps: TransitionDeps): SubmitTransition {
  const { domains, identity, resources, store, log } = deps;
  const captures = new WeakMap<Command, () => void>();

  const engine = createStateTransition<RuntimeData, IdentityLayer>({
    domains: domains.registrations,
    expectedFields: ALL_DATA_PATHS,
    identities: identity.rules,
    read: store.getState,
    set(state) {
      store.setState(state, true);
    },
    current: deps.active,
    validate: ({ after }) => validateRuntimeConfigMirrors(after, isActionConfig),
    fenceAndCapture(context, releases) {
      resources.duringCommit(releases, () => {
        identity.captureIdentityResources(context);
        for (const command of context.commands) captures.get(command)?.();
      });
    },
    applyLocal({ local }) {
      domains.applyLocal(local);
    },
    onCommitFault: deps.onCommitFault,
    onError(_error, phase) {
      log('probe', `状态提交${phases[phase]}异常`, false);
    },
  });

  return (commands, capture) => {
    const [first] = commands;
    if (capture !== undefined) {
      if (first === undefined) throw codedError('resource_capture_requires_command');
      captures.set(first, capture);
    }
    const result = engine.submit(...commands);
    // Many do not wait for the outcome, and none of them could do anything about a store that fails.
    result.catch((error: unknown) => {
      deps.warn('状态提交失败', error);
    });
    return result;
  };
}
