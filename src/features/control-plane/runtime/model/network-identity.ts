// Tells one network from the next, although the phone often leaves out half of what it knows.
import type { NetworkEvent } from '../../../../platform/network-info/port';

interface Network {
  readonly type: string;
  readonly connected: boolean;
  readonly ssid?: string | undefined;
  readonly bssid?: string | undefined;
  readonly ipAddress?: string | undefined;
}

interface NetworkUpdate {
  /** The first network seen: there is nothing yet that it could differ from. */
  readonly baseline: boolean;
  readonly changed: boolean;
  readonly type: string;
  /** Names the network in reasons and logs. */
  readonly key: string;
}

const details = ['ssid', 'bssid', 'ipAddress'] as const;
const placeholders: readonly string[] = ['', '<unknown ssid>', '02:00:00:00:00:00'];

const known = (text: string | undefined) => (text === undefined || placeholders.includes(text.trim()) ? undefined : text);

export class NetworkIdentity {
  #previous: Network | undefined;
  #revision = 0;

  /** Grows with every change of network. */
  get revision(): number {
    return this.#revision;
  }

  update(event: NetworkEvent): NetworkUpdate {
    const previous = this.#previous;
    const type = effectiveType(event, previous);
    const wifi = type === 'wifi';
    const seen: Network = {
      type,
      connected: type !== 'none',
      ssid: wifi ? known(event.ssid) : undefined,
      bssid: wifi ? known(event.bssid) : undefined,
      ipAddress: wifi || type === 'ethernet' ? known(event.ipAddress) : undefined,
    };
    const changed = previous !== undefined && differs(previous, seen);
    const network = changed || previous === undefined ? seen : fillGaps(seen, previous);
    this.#previous = network;
    if (changed) this.#revision++;
    const key = [network.type, network.connected, ...details.map((detail) => network[detail] ?? '')];
    return { baseline: previous === undefined, changed, type, key: key.join('|') };
  }
}

function effectiveType({ type, connected }: NetworkEvent, previous: Network | undefined): string {
  if (!connected || type === 'none') return 'none';
  return type === 'unknown' && previous?.connected === true ? previous.type : type;
}

/** A detail that one side does not know says nothing. */
function differs(previous: Network, next: Network): boolean {
  const told = (detail: (typeof details)[number]) => previous[detail] !== undefined && next[detail] !== undefined;
  return previous.type !== next.type || details.some((detail) => told(detail) && previous[detail] !== next[detail]);
}

function fillGaps(network: Network, previous: Network): Network {
  return {
    ...network,
    ssid: network.ssid ?? previous.ssid,
    bssid: network.bssid ?? previous.bssid,
    ipAddress: network.ipAddress ?? previous.ipAddress,
  };
}
