// Which of the roads that prove themselves is used. One rule for all of them, early or late.
import type { MobileBootstrap } from '../../../../../shared/agent-contract/mobile-sync/bootstrap';
import type { DataChannelTransport } from '../../clients/engine-transports';
import type { RuntimeData } from '../../core/state';
import type { WebRtcTransport } from '../../peers/web-rtc-transport';

/** Through the cloud. */
export interface TunnelRoad {
  readonly kind: 'tunnel';
  /** Where the computer is, as the cloud knows it. */
  readonly pcBaseUrl: string;
  readonly workspacePath: string;
  /** What has proven the road; undefined when its answer was late. */
  readonly bootstrap: MobileBootstrap | null | undefined;
}

/** From phone to computer, by whatever way both have found. */
export interface ChannelRoad {
  readonly kind: 'channel';
  readonly transport: WebRtcTransport;
  /** With which the computer took the phone's offer. */
  readonly lanTicket: string | null;
  readonly lanTicketExpiresAtMs: number;
  readonly bootstrap: MobileBootstrap | null;
}

/** Over the network that both are in. */
export interface LanRoad {
  readonly kind: 'lan';
  readonly lanBaseUrl: string;
  readonly lanTicket: string;
  readonly lanTicketExpiresAtMs: number;
}

export type Road = TunnelRoad | ChannelRoad | LanRoad;

const RANK = { tunnel: 1, channel: 2, lan: 3 } as const satisfies Readonly<Record<Road['kind'], number>>;
const kindOf = { tunnel: 'tunnel', webrtc: 'channel', 'lan-direct': 'lan' } as const;

type Rank = (typeof RANK)[Road['kind']] | 0;

/** The road in use. */
export interface InUse extends Pick<RuntimeData, 'transportMode' | 'lanTicket' | 'runtimeConfig'> {
  readonly transport: DataChannelTransport | null;
}

export const rankOf = ({ transportMode }: Pick<InUse, 'transportMode'>): Rank => RANK[kindOf[transportMode]];

function isSameRoad(road: Road, { transportMode, lanTicket, runtimeConfig, transport }: InUse): boolean {
  if (road.kind !== kindOf[transportMode]) return false;
  switch (road.kind) {
    case 'tunnel':
      return road.workspacePath === runtimeConfig.workspacePath;
    case 'channel':
      return road.transport === transport && road.lanTicket === lanTicket;
    case 'lan':
      return road.lanBaseUrl === runtimeConfig.lanBaseUrl && road.lanTicket === lanTicket;
  }
}

/**
 * A road that proves itself takes over, unless a better one has. The one that is in use already changes nothing.
 *
 * `proven`: the rank of what works; 0 while nothing does, or when another road was asked for.
 */
export function judgeRoad(road: Road, inUse: InUse, proven: Rank): 'adopt' | 'keep' | 'close' {
  if (proven > 0 && isSameRoad(road, inUse)) return 'keep';
  return RANK[road.kind] < proven ? 'close' : 'adopt';
}
