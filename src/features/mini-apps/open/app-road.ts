// Looks for a road that an app's calls may take, for as long as the app is in front.
import { DEFAULT_REQUEST_TIMEOUT_MS, RequestBudget } from '../../../../lib/request-budget';
import { resolveTransportCapabilities } from '../../control-plane/connection/model/transport-capabilities';
import type { Core } from '../../control-plane/runtime/core';
import type { Ask } from '../../control-plane/runtime/services';

export function createAppRoad({ clock, deps, read }: Core, ask: Ask<'direct'>, id: string, tell: (isMissing: boolean) => void) {
  let search = new AbortController();
  let count = 0;
  return {
    async find(): Promise<void> {
      search.abort();
      const own = new AbortController();
      search = own;
      const { owner, activation } = deps.appViews.getState();
      const budget = new RequestBudget(clock, DEFAULT_REQUEST_TIMEOUT_MS, [own.signal]);
      const intent = JSON.stringify([owner, id, activation, ++count]);
      const isFound =
        resolveTransportCapabilities(read()).appRpcCapable || (await ask.direct.prepareDirectTransport(budget, intent, own.signal));
      budget.dispose();
      if (!own.signal.aborted) tell(!isFound);
    },
    stop() {
      search.abort();
    },
  };
}
