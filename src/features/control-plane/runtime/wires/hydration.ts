import type { RuntimeContext } from '../context';
import { createHydration, type Hydration } from '../hydration';
import { createNativeStartClock } from '../native-start-clock';
import { createSavedState } from '../saved-state';
import type { RuntimeServices } from './wire-services';

export interface HydrationServices extends Omit<Hydration, 'hydrate'> {
  readonly actions: Pick<Hydration, 'hydrate'>;
}

/** What the phone has saved, back in the store. */
export function wireHydration(context: RuntimeContext, services: RuntimeServices): HydrationServices {
  const { clock, deps, domains, gates, read, submit, active } = context;
  const { hydrate, ...hydration } = createHydration({
    clock,
    signal: context.signal,
    timing: deps.timing,
    gates: { ...gates, nativeStartedClock: createNativeStartClock(gates, deps.timing) },
    canRecover: () => active() && context.hydrationAllowed() && gates.isForeground(),
    login: context.authentication.read,
    read,
    subscribe: context.subscribe,
    prepare: createSavedState(context, services),
    reportFailure(text, ready, isCurrent) {
      const told = ready ? domains.ui.notice('hydration', text, 'failure', isCurrent) : domains.hydration.failed(text, isCurrent);
      void submit([told, domains.connection.lifecycle('error')]);
    },
  });
  return { ...hydration, actions: { hydrate } };
}
