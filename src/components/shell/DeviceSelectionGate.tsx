import { useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { devicePickerPhase, deviceSelectionGateVisible } from '../../features/control-plane/account/model/device-picker';
import { deviceChoiceOwner } from '../../features/control-plane/core/owner-keys';
import { identityOf } from '../../features/control-plane/core/snapshot-owner';
import type { DeviceData } from '../../features/control-plane/core/state';
import { makeStyles } from '../../theme/make-styles';
import { BrandHeader } from '../account/BrandHeader';
import { DeviceCard, type DeviceCardProps } from '../profile/DeviceCard';
import { useChatStatusNotice } from '../status/use-chat-status-notice';
import { useOrvoStore, useCore } from './app-core';
import { gateNotice } from './gate-notice';

/** Puts the choice of a computer in front of the app while a signed-in user has none. */
export function DeviceSelectionGate(props: Omit<DeviceCardProps, 'selectionRequired'>) {
  const { store } = useCore();
  const hydrated = useOrvoStore((state) => state.hydrated);
  const accountId = useOrvoStore((state) => state.accountUser?.id);
  const selectedId = useOrvoStore((state) => state.selectedDeviceId);
  const selection = useOrvoStore((state) => state.deviceSelectionState);
  const message = useOrvoStore((state) => state.deviceSelectionMessage);
  const refresh = useOrvoStore((state) => state.deviceRefreshState);
  const phase = useOrvoStore((state) => devicePickerPhase(state.deviceSelectionState, state.deviceRefreshState, state.availableDevices));
  const owner = useOrvoStore((state) => deviceChoiceOwner(identityOf(state)));

  const active = hydrated && accountId !== undefined && !selectedId && selection !== 'selected';
  const retry = () => void store.getState().retryDeviceSelection();
  useChatStatusNotice(active ? gateNotice(selection, message, phase, retry) : null, { surface: 'device-selection-gate', active: true });

  const visible = deviceSelectionGateVisible(hydrated, accountId, selectedId, selection);
  useEffect(() => {
    if (visible && refresh === 'idle') void store.getState().refreshAvailableDevices();
  }, [store, visible, refresh, owner]);
  const isArriving = useArriving(hydrated, accountId, selection);
  return (
    <>
      {(visible || isArriving) && <Sign />}
      {visible && <DeviceCard {...props} selectionRequired />}
    </>
  );
}

/** From the moment of signing in until it is known whether a computer has to be chosen. */
function useArriving(hydrated: boolean, accountId: string | undefined, selection: DeviceData['deviceSelectionState']): boolean {
  const isOut = hydrated && accountId === undefined;
  const [wasOut, setWasOut] = useState(isOut);
  const isArriving = wasOut && accountId !== undefined && selection === 'loading';
  if (wasOut !== (isOut || isArriving)) setWasOut(isOut || isArriving);
  return isArriving;
}

/** The logo of the sign-in page stays: the app's first page is not seen before a computer is chosen. */
function Sign() {
  const styles = useStyles();
  const { top } = useSafeAreaInsets();
  return (
    <View aria-hidden style={[StyleSheet.absoluteFill, styles.ground, { paddingTop: top }]}>
      <BrandHeader compact={false} />
    </View>
  );
}

const useStyles = makeStyles(({ colors }) => ({ ground: { backgroundColor: colors.bgBase } }));
