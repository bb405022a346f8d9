// The one way by which a generation changes its state: through the domains, with everything that a change leaves behind
// stopped before it and released after it.
import { codedError } from '../../../../lib/coded-error';
import { getRequestBudget } from '../../../../lib/request-budget';
import { createStateTransition, type Command, type CommitPhase } from '../../../../lib/transition';
import { isPreparedDirectConfig } from '../clients/model/prepared-config';
import { validateRuntimeConfigMirrors, type RuntimeConfig } from '../core/runtime-config';
import { ALL_DATA_PATHS, type RuntimeData } from '../core/state';
import type { IdentityLayer } from '../core/state-domain';
import type { LogTransportEvent } from '../diagnostics/transport-log';
import type { Core, SubmitOptions } from './core';
import type { ProcessServices } from './dependencies';
import { GIVEN_UP, type Resources } from './given-up';
import type { Release } from './lifecycle';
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
  readonly warn: ProcessServices['warn'];
}

const phases: Readonly<Record<CommitPhase, string>> = { release: '释放', fault: '故障处理' };

/** A configuration made for one action carries that action's limits and must not stay. */
export const isActionConfig = (config: RuntimeConfig) => getRequestBudget(config) !== undefined || isPreparedDirectConfig(config);

export function createTransitions(deps: TransitionDeps): Core['submit'] {
  const { domains, identity, resources, store, log } = deps;
  const optionsOf = new WeakMap<Command, SubmitOptions>();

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
        for (const command of context.commands) {
          const { givesUp, within } = optionsOf.get(command) ?? {};
          within?.();
          if (givesUp !== undefined) for (const name of GIVEN_UP[givesUp]) resources.captureResource(name);
        }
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

  return (commands, options) => {
    const [first] = commands;
    if (options !== undefined) {
      if (first === undefined) throw codedError('resource_capture_requires_command');
      optionsOf.set(first, options);
    }
    const result = engine.submit(...commands);
    // Many do not wait for the outcome, and none of them could do anything about a store that fails.
    result.catch((error: unknown) => {
      deps.warn('状态提交失败', error);
    });
    return result;
  };
}
