import type { RuntimeData } from '../../core/state';
import { transportPathLabel } from './transport-capabilities';

type Open = 'lan' | 'direct' | 'relay' | 'tunnel';

/** The way that a file takes now, or why there is none. */
export type RoadForFiles = Open | 'confirming' | 'phone-offline' | 'computer-offline' | 'none';

export const carriesFiles = (road: RoadForFiles): road is Open => ['lan', 'direct', 'relay', 'tunnel'].includes(road);

export function roadForFiles(state: RuntimeData): RoadForFiles {
  const { connectionState, networkType, selectedDeviceId, availableDevices, realtimeHealth } = state;
  const isConnected = connectionState === 'connected';
  const open = isConnected ? openRoad(state) : undefined;
  if (open === undefined && (isConnected || connectionState === 'connecting')) return 'confirming';
  if (networkType === 'none') return 'phone-offline';
  // Whoever talks to the computer knows better than a list that could not be read, or is old.
  const isHeard = open !== undefined && realtimeHealth === 'live';
  if (!isHeard && availableDevices.find(({ id }) => id === selectedDeviceId)?.status === 'offline') return 'computer-offline';
  // Without Wi-Fi nobody is at home, whatever was found there before.
  return open === undefined || (open === 'lan' && networkType !== 'wifi') ? 'none' : open;
}

function openRoad(state: RuntimeData): Open | undefined {
  const path = transportPathLabel(state);
  if (path === 'fallback') return state.transportMode === 'tunnel' ? 'tunnel' : undefined;
  return path === 'pending' ? undefined : path;
}
