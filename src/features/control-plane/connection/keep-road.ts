// Back in front, the app asks whether the road that it left still leads to the computer, before it looks for another.
import type { MobileBootstrap } from '../../../../shared/agent-contract/mobile-sync/bootstrap';
import type { Core } from '../runtime/core';
import type { Ask } from '../runtime/services';
import type { Attempt } from './attempt';

/** What the computer said over it, where it was asked for that. */
export interface KeptRoad {
  readonly bootstrap: MobileBootstrap | null | undefined;
}

export function createKeepRoad({ read }: Pick<Core, 'read'>, ask: Ask<'bootstrap'>) {
  return async ({ config, budget, take }: Attempt): Promise<KeptRoad | null> => {
    const { transportMode, accountAccessToken: token } = read();
    if (transportMode !== 'tunnel' || token === null) return null;
    const bootstrap = await ask.bootstrap.prove({ kind: 'tunnel', config, token }, budget).catch(() => undefined);
    return take(bootstrap) === undefined ? null : { bootstrap };
  };
}
