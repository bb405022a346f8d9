import { addEventListener, configure, refresh, type NetInfoState } from '@react-native-community/netinfo';
import type { NetworkEvent, NetworkInfo } from './port';

// Left to itself the package asks a server abroad whether the internet is there.
configure({ reachabilityShouldRun: () => false });

function eventOf({ type, isConnected, details }: NetInfoState): NetworkEvent {
  const words = ['ssid', 'bssid', 'ipAddress', 'cellularGeneration'].flatMap((name) => {
    const value: unknown = details === null ? null : Reflect.get(details, name);
    return typeof value === 'string' ? [[name, value]] : [];
  });
  return { type, connected: isConnected !== false, ...(Object.fromEntries(words) as Partial<NetworkEvent>) };
}

export const networkInfo: NetworkInfo = {
  subscribe: (listener) =>
    addEventListener((state) => {
      listener(eventOf(state));
    }),
  refresh() {
    refresh().catch(() => undefined);
  },
};
