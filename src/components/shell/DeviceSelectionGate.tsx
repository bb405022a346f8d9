import { useEffect } from 'react';
import { useStore } from 'zustand';
import { devicePickerPhase, deviceSelectionGateVisible } from '../../features/control-plane/account/model/device-picker';
import { deviceChoiceOwner } from '../../features/control-plane/core/owner-keys';
import { DeviceCard, type DeviceCardProps } from '../profile/DeviceCard';
import { useChatStatusNotice } from '../status/use-chat-status-notice';
import { gateNotice } from './gate-notice';

/** Puts the choice of a computer in front of the app while a signed-in user has none. */
export function DeviceSelectionGate(props: Omit<DeviceCardProps, 'selectionRequired'>) {
  const { store } = props;
  const hydrated = useStore(store, (state) => state.hydrated);
  const accountId = useStore(store, (state) => state.accountUser?.id);
  const selectedId = useStore(store, (state) => state.selectedDeviceId);
  const selection = useStore(store, (state) => state.deviceSelectionState);
  const message = useStore(store, (state) => state.deviceSelectionMessage);
  const refresh = useStore(store, (state) => state.deviceRefreshState);
  const phase = useStore(store, (state) => devicePickerPhase(state.deviceSelectionState, state.deviceRefreshState, state.availableDevices));
  const owner = useStore(store, (state) => deviceChoiceOwner({ ...state.runtimeConfig, accountId: state.accountUser?.id ?? null }));

  const active = hydrated && accountId !== undefined && !selectedId && selection !== 'selected';
  const retry = () => void store.getState().retryDeviceSelection();
  useChatStatusNotice(active ? gateNotice(selection, message, phase, retry) : null, { surface: 'device-selection-gate', active: true });

  const visible = deviceSelectionGateVisible(hydrated, accountId, selectedId, selection);
  useEffect(() => {
    if (visible && refresh === 'idle') void store.getState().refreshAvailableDevices();
  }, [store, visible, refresh, owner]);
  return visible && <DeviceCard {...props} selectionRequired />;
}
