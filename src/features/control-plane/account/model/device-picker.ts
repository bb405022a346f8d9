// When the user has to choose a computer, and what there is to choose from.
import type { DeviceData } from '../../core/state';
import { isComputerDevice, type Computer } from './computer';

export const deviceSelectionGateVisible = (
  hydrated: boolean,
  accountId: string | null | undefined,
  selectedDeviceId: string | null,
  selection: DeviceData['deviceSelectionState'],
): boolean => hydrated && Boolean(accountId) && !selectedDeviceId && (selection === 'required' || selection === 'error');

export type DevicePickerPhase = 'loading' | 'error' | 'offline' | 'ready' | 'empty';

export function devicePickerPhase(
  selection: DeviceData['deviceSelectionState'],
  refresh: DeviceData['deviceRefreshState'],
  devices: readonly Pick<Computer, 'platform' | 'status'>[],
): DevicePickerPhase {
  if (selection === 'loading' || refresh === 'idle' || refresh === 'refreshing') return 'loading';
  if (selection === 'error' || refresh === 'error') return 'error';
  const computers = devices.filter(isComputerDevice);
  if (computers.length === 0) return 'empty';
  return computers.every(({ status }) => status === 'offline') ? 'offline' : 'ready';
}
