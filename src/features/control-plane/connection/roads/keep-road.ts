// Back in front, the app asks whether the road that it left still leads to the computer, before it looks for another.
import { codedError } from '../../../../../lib/coded-error';
import { requireCommitted } from '../../../../../lib/transition';
import type { MobileBootstrap } from '../../../../../shared/agent-contract/mobile-sync/bootstrap';
import type { Core } from '../../runtime/core';
import type { Ask } from '../../runtime/services';
import { nearbyCandidate } from '../nearby-candidate';
import type { Attempt } from './attempt';
import type { ChannelInUse } from './channel-in-use';
import type { Runners } from './race';

/** What the computer said over it, where it was asked for that. */
interface KeptRoad {
  readonly bootstrap: MobileBootstrap | null | undefined;
}

/** How long the app waits for a channel, where the computer can prove it and answer another offer at the same time. */
const CHANNEL_PROOF_MS = 120;
/** Others answer no offer before their channel is given up. */
const LONE_CHANNEL_PROOF_MS = 1500;
/** With less time left a ticket is not worth keeping. */
const LEAST_TICKET_MS = 60_000;

export function createKeepRoad(
  { read, clock, submit, domains }: Pick<Core, 'read' | 'clock' | 'submit' | 'domains'>,
  ask: Ask<'bootstrap'>,
  inUse: ChannelInUse,
  lan: Runners['lan'],
) {
  const overTunnel = ({ config, budget }: Attempt, token: string) => ask.bootstrap.prove({ kind: 'tunnel', config, token }, budget);

  const overLan = async (attempt: Attempt, token: string) => {
    const road = await lan({ ...attempt, token });
    const isSame = () => attempt.isCurrent() && road?.lanBaseUrl === read().runtimeConfig.lanBaseUrl;
    if (road === null || !isSame()) throw codedError('lan_silent');
    requireCommitted(await submit([domains.connection.renewLan(road.lanTicket, road.lanTicketExpiresAtMs, isSame)]), 'recovery_superseded');
    return undefined;
  };

  const overChannel = async ({ budget, signal }: Attempt) => {
    const channel = inUse.transport();
    if (channel?.isOpen !== true || inUse.silent.has(channel)) throw codedError('rtc_closed');
    const proof = inUse.prove(channel, budget).then((bootstrap) => ({ bootstrap }));
    const isParallel = channel.supportsParallelRecovery;
    const proven = await nearbyCandidate(clock, proof, isParallel ? CHANNEL_PROOF_MS : LONE_CHANNEL_PROOF_MS, signal);
    if (proven === null) {
      // Else it may still come: the search for a road waits for it, too.
      if (!isParallel && !signal.aborted) inUse.silent.add(channel);
      throw codedError('rtc_slow');
    }
    channel.resumeHeartbeat();
    return proven.bootstrap;
  };

  return async (attempt: Attempt): Promise<KeptRoad | null> => {
    const { transportMode, accountAccessToken: token, lanTicketExpiresAtMs } = read();
    if (token === null) return null;
    if (transportMode !== 'tunnel' && lanTicketExpiresAtMs <= clock.wall() + LEAST_TICKET_MS) return null;
    const prove = {
      tunnel: () => overTunnel(attempt, token),
      'lan-direct': () => overLan(attempt, token),
      webrtc: () => overChannel(attempt),
    };
    const kept = await prove[transportMode]().then(
      (bootstrap) => ({ bootstrap }),
      () => null,
    );
    return attempt.take(kept);
  };
}
