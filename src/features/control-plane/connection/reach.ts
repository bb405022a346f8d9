// What the user asks of the computer waits for the road: while the phone changes networks, and after recovery has given up.
import { DEFAULT_REQUEST_TIMEOUT_MS } from '../../../../lib/request-budget';
import { RecoveryReason } from '../core/recovery-reason';
import type { RuntimeData } from '../core/state';
import type { Core } from '../runtime/core';
import type { Ask } from '../runtime/services';
import { isInReach } from './model/how-connected';
import { nearbyCandidate } from './nearby-candidate';
import { untilState } from './until-state';

/** How long a phone may be without a network while it goes from one to another. */
const BETWEEN_NETWORKS_MS = 2000;

/** With the fence up, nobody tries any more whether the road still works. */
const callsGetThrough = (state: RuntimeData) => isInReach(state) && state.connectionFence === 'none';

export function createReach(core: Core, { link, later }: Ask<'link', 'recovery'>) {
  const { clock, read } = core;
  return {
    /** Has the connection tried anew where it must be. Settles when calls get through, when they cannot, and after one call's time. */
    async computer(left?: AbortSignal): Promise<void> {
      if (callsGetThrough(read())) {
        if (link.automaticRecoveryStopped()) link.keepEpisode(null);
        return;
      }
      const budget = link.budget(DEFAULT_REQUEST_TIMEOUT_MS, left && [left]);
      const hasNetwork = untilState(core, ({ networkType }) => networkType !== 'none', budget.signal);
      await nearbyCandidate(clock, hasNetwork, BETWEEN_NETWORKS_MS, budget.signal);
      if (read().networkType !== 'none') {
        // Else it is being tried already.
        if (link.automaticRecoveryStopped()) later.recovery.request(RecoveryReason.ConnectDevice);
        await untilState(core, (now) => callsGetThrough(now) || link.automaticRecoveryStopped(), budget.signal);
      }
      budget.dispose();
    },

    /** Settles when the computer is followed again, or one call's time has passed. */
    async settled(left: AbortSignal): Promise<void> {
      const budget = link.budget(DEFAULT_REQUEST_TIMEOUT_MS, [left]);
      await untilState(core, ({ realtimeHealth }) => realtimeHealth === 'live', budget.signal);
      budget.dispose();
    },
  };
}
