import { useStore } from 'zustand';
import { useShallow } from 'zustand/react/shallow';
import { isComputerDevice } from '../../features/control-plane/account/model/computer';
import type { RuntimeData } from '../../features/control-plane/core/state';
import { useChatStatusNotice } from '../status/use-chat-status-notice';
import { StatusModal } from '../status/StatusModal';
import type { StoreOf } from '../shell/store-of';
import { CurrentComputer } from './CurrentComputer';
import { DevicePicker } from './DevicePicker';
import { deviceTexts as texts } from './texts';
import { useDeviceChoice, type DeviceActions } from './use-device-choice';

export interface DeviceCardProps {
  readonly store: StoreOf<DeviceActions & { readonly logoutAccount: () => Promise<unknown> }>;
  /** Nothing works without a computer: the picker fills the screen, and only a choice or leaving the account ends it. */
  readonly selectionRequired?: boolean;
  /** Where the program for the computer is found. */
  readonly websiteUrl: string;
  readonly onFailureHistory: () => void;
}

const selectTrouble = (state: RuntimeData) =>
  (state.deviceSelectionState === 'error' && state.deviceSelectionMessage) ||
  (state.deviceRefreshState === 'error' && state.deviceRefreshMessage) ||
  '';

/** The computer that the phone works with, and the way to another one. */
export function DeviceCard({ store, selectionRequired = false, websiteUrl, onFailureHistory }: DeviceCardProps) {
  const choice = useDeviceChoice(store, websiteUrl);
  const computers = useStore(
    store,
    useShallow((state) => state.availableDevices.filter(isComputerDevice)),
  );
  const trouble = useStore(store, selectTrouble);
  const visible = selectionRequired || choice.open;
  const text = choice.downloadError || choice.switchError || trouble;
  const retry = choice.downloadError === null ? choice.retry : choice.openDownload;
  useChatStatusNotice(visible && text !== '' ? { kind: 'error', text, actions: [{ label: texts.retry, onPress: retry }] } : null, {
    surface: 'device-picker',
    active: visible,
  });
  return (
    <>
      {!selectionRequired && <CurrentComputer store={store} computers={computers} onSwitch={choice.show} />}
      <StatusModal
        visible={visible}
        transparent={!selectionRequired}
        animationType="fade"
        onRequestClose={selectionRequired ? undefined : choice.hide}
      >
        <DevicePicker
          store={store}
          computers={computers}
          choice={choice}
          selectionRequired={selectionRequired}
          onFailureHistory={onFailureHistory}
        />
      </StatusModal>
    </>
  );
}
