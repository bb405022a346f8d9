import type { RuntimeData } from '../../core/state';
import { transportPathLabel } from './transport-capabilities';

type Open = 'lan' | 'direct' | 'relay' | 'tunnel';

/** The way that a file takes now, or why there is none. */
export type RoadForFiles = Open | 'confirming' | 'phone-offline' | 'computer-offline' | 'none';

export function roadForFiles(state: RuntimeData): RoadForFiles {
  const { connectionState, networkType, selectedDeviceId, availableDevices } = state;
  const isConnected = connectionState === 'connected';
  const open = isConnected ? openRoad(state) : undefined;
  if (open === undefined && (isConnected || connectionState === 'connecting')) return 'confirming';
  if (networkType === 'none') return 'phone-offline';
  if (availableDevices.find(({ id }) => id === selectedDeviceId)?.status === 'offline') return 'computer-offline';
  // Without Wi-Fi nobody is at home, whatever was found there before.
  return open === undefined || (open === 'lan' && networkType !== 'wifi') ? 'none' : open;
}

function openRoad(state: RuntimeData): Open | undefined {
  const path = transportPathLabel(state);
  if (path === 'fallback') return state.transportMode === 'tunnel' ? 'tunnel' : undefined;
  return path === 'pending' ? undefined : path;
}
