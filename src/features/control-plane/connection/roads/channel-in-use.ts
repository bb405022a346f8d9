// The data channel that calls and events take. A newer one takes its place within the change that makes it the road in use; what
// is under way on the older one still ends there.
import type { RequestBudget } from '../../../../../lib/request-budget';
import { createSingleFlight } from '../../../../../lib/single-flight';
import type { MobileBootstrap } from '../../../../../shared/agent-contract/mobile-sync/bootstrap';
import type { WebRtcTransport } from '../../peers/web-rtc-transport';
import type { Core } from '../../runtime/core';
import type { Ask } from '../../runtime/services';

export interface ChannelInUse {
  transport(): WebRtcTransport | null;
  /** Within a commit. `lost` is told when the channel ends by itself while it is in use. */
  adopt(next: WebRtcTransport, lost: () => void): void;
  /** Fails when the computer does not answer over it. A proof under way is joined. */
  prove(transport: WebRtcTransport, budget: RequestBudget): Promise<MobileBootstrap | null>;
  /** Open, but the computer did not answer over them in time: they are not asked again. */
  readonly silent: WeakSet<WebRtcTransport>;
}

export function createChannelInUse({ calls, resources }: Pick<Core, 'calls' | 'resources'>, ask: Ask<'bootstrap'>): ChannelInUse {
  const proofs = createSingleFlight<WebRtcTransport>();
  let current: { readonly transport: WebRtcTransport; readonly unregister: () => void } | undefined;

  const change = (next?: WebRtcTransport, lost: (() => void) | null = null) => {
    const old = current;
    if (next !== undefined && next === old?.transport) return undefined;
    old?.unregister();
    if (old !== undefined) old.transport.onLost = null;
    if (next !== undefined) next.onLost = lost;
    current = next && { transport: next, unregister: calls.transports.registerWebRtcTransport(next) };
    return () => old?.transport.leave();
  };
  resources.provide('channel', () => change());
  resources.provide('heartbeat', () => {
    current?.transport.pauseHeartbeat();
    return undefined;
  });

  return {
    transport: () => current?.transport ?? null,
    adopt(next, lost) {
      resources.captureResource('channel', undefined, () => change(next, lost));
    },
    prove: (transport, budget) => proofs.join(transport, () => ask.bootstrap.prove({ kind: 'channel', transport }, budget), budget.signal),
    silent: new WeakSet(),
  };
}
