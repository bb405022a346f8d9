import { addEventListener, configure, NetInfoStateType, refresh, type NetInfoState } from '@react-native-community/netinfo';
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
      // Android says so before it has looked, and to wait for it would keep the app from connecting.
      const isUntold = state.type === NetInfoStateType.unknown && state.isConnected !== true;
      if (!isUntold) listener(eventOf(state));
    }),
  refresh() {
    refresh().catch(() => undefined);
  },
};
