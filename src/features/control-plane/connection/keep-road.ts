// Back in front, the app asks whether the road that it left still leads to the computer, before it looks for another.
import type { MobileBootstrap } from '../../../../shared/agent-contract/mobile-sync/bootstrap';
import type { Core } from '../runtime/core';
import type { Ask } from '../runtime/services';
import type { Attempt } from './attempt';

/** What the computer said over it, where it was asked for that. */
export interface KeptRoad {
  readonly bootstrap: MobileBootstrap | null | undefined;
}

/** With less time left a ticket is not worth keeping. */
const LEAST_TICKET_MS = 60_000;

export function createKeepRoad({ read, clock, calls, deps }: Pick<Core, 'read' | 'clock' | 'calls' | 'deps'>, ask: Ask<'bootstrap'>) {
  return async ({ config, budget, signal, take }: Attempt): Promise<KeptRoad | null> => {
    const { transportMode, accountAccessToken: token, lanTicketExpiresAtMs, runtimeConfig } = read();
    const hasTicket = lanTicketExpiresAtMs > clock.wall() + LEAST_TICKET_MS;
    if (transportMode === 'tunnel' && token !== null) {
      const bootstrap = await ask.bootstrap.prove({ kind: 'tunnel', config, token }, budget).catch(() => undefined);
      return take(bootstrap) === undefined ? null : { bootstrap };
    }
    const { lanBaseUrl } = runtimeConfig;
    if (transportMode !== 'lan-direct' || lanBaseUrl === undefined || !hasTicket) return null;
    if (!take(await deps.storage.loadLanDirectEnabled())) return null;
    return take(await calls.probeLan(lanBaseUrl, undefined, signal, budget)) ? { bootstrap: undefined } : null;
  };
}
