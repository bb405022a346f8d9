// The network as it is reported with the quality of the link.
import type { LinkNetwork } from '../../../../../shared/link-telemetry/link-record';
import { CELL_GENS, NET_TYPES } from '../../../../../shared/link-telemetry/link-record';
import type { NetworkEvent } from '../../../../platform/network-info/port';

export function linkNetOf({ type: told, connected, cellularGeneration }: NetworkEvent): LinkNetwork {
  const type = connected ? (NET_TYPES.find((known) => known === told) ?? 'other') : 'none';
  const vpn = type === 'vpn' ? 'yes' : type === 'none' || type === 'unknown' ? 'unknown' : 'no';
  if (type !== 'cellular') return { type, vpn, ipv6: 'unknown' };
  return { type, vpn, ipv6: 'unknown', cell_gen: CELL_GENS.find((known) => known === cellularGeneration) ?? 'unknown' };
}
