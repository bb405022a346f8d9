// The network as it is reported with the quality of the link.
import type { NetworkEvent } from '../../../../platform/network-info/port';

const types: readonly string[] = ['wifi', 'cellular', 'ethernet', 'vpn', 'none', 'unknown'];
const generations: readonly (string | undefined)[] = ['2g', '3g', '4g', '5g'];

export interface LinkNetwork {
  readonly type: string;
  readonly vpn: 'yes' | 'no' | 'unknown';
  readonly ipv6: 'unknown';
  readonly cell_gen?: string;
}

export function linkNetOf({ type: told, connected, cellularGeneration }: NetworkEvent): LinkNetwork {
  const type = !connected ? 'none' : types.includes(told) ? told : 'other';
  const vpn = type === 'vpn' ? 'yes' : type === 'none' || type === 'unknown' ? 'unknown' : 'no';
  if (type !== 'cellular') return { type, vpn, ipv6: 'unknown' };
  return { type, vpn, ipv6: 'unknown', cell_gen: generations.includes(cellularGeneration) ? (cellularGeneration ?? '') : 'unknown' };
}
