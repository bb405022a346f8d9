import { useEffect } from 'react';
import { devicePickerPhase, deviceSelectionGateVisible } from '../../features/control-plane/account/model/device-picker';
import { deviceChoiceOwner } from '../../features/control-plane/core/owner-keys';
import { identityOf } from '../../features/control-plane/core/snapshot-owner';
import { DeviceCard, type DeviceCardProps } from '../profile/DeviceCard';
import { useChatStatusNotice } from '../status/use-chat-status-notice';
import { useApp, useCore } from './app-core';
import { gateNotice } from './gate-notice';

/** Puts the choice of a computer in front of the app while a signed-in user has none. */
export function DeviceSelectionGate(props: Omit<DeviceCardProps, 'selectionRequired'>) {
  const { store } = useCore();
  const hydrated = useApp((state) => state.hydrated);
  const accountId = useApp((state) => state.accountUser?.id);
  const selectedId = useApp((state) => state.selectedDeviceId);
  const selection = useApp((state) => state.deviceSelectionState);
  const message = useApp((state) => state.deviceSelectionMessage);
  const refresh = useApp((state) => state.deviceRefreshState);
  const phase = useApp((state) => devicePickerPhase(state.deviceSelectionState, state.deviceRefreshState, state.availableDevices));
  const owner = useApp((state) => deviceChoiceOwner(identityOf(state)));

  const active = hydrated && accountId !== undefined && !selectedId && selection !== 'selected';
  const retry = () => void store.getState().retryDeviceSelection();
  useChatStatusNotice(active ? gateNotice(selection, message, phase, retry) : null, { surface: 'device-selection-gate', active: true });

  const visible = deviceSelectionGateVisible(hydrated, accountId, selectedId, selection);
  useEffect(() => {
    if (visible && refresh === 'idle') void store.getState().refreshAvailableDevices();
  }, [store, visible, refresh, owner]);
  return visible && <DeviceCard {...props} selectionRequired />;
}
