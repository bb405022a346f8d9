import { useEffect } from 'react';
import { useShallow } from 'zustand/react/shallow';
import { isComputerDevice } from '../../features/control-plane/account/model/computer';
import type { RuntimeData } from '../../features/control-plane/core/state';
import { leaveApp } from '../../platform/back-button';
import { useOrvoStore } from '../shell/app-core';
import { StatusModal } from '../status/StatusModal';
import { useChatStatusNotice } from '../status/use-chat-status-notice';
import { computerList } from './computer-list';
import { CurrentComputer } from './CurrentComputer';
import { DevicePicker } from './DevicePicker';
import { deviceTexts as texts } from './texts';
import { useDeviceChoice } from './use-device-choice';

export interface DeviceCardProps {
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
export function DeviceCard({ selectionRequired = false, websiteUrl, onFailureHistory }: DeviceCardProps) {
  const choice = useDeviceChoice(websiteUrl);
  const { show } = choice;
  useEffect(() => (selectionRequired ? undefined : computerList.add(show)), [selectionRequired, show]);
  const computers = useOrvoStore(useShallow((state) => state.availableDevices.filter(isComputerDevice)));
  const trouble = useOrvoStore(selectTrouble);
  const visible = selectionRequired || choice.open;
  const text = choice.downloadError || choice.switchError || trouble;
  const retry = choice.downloadError === null ? choice.retry : choice.openDesktopDownload;
  useChatStatusNotice(visible && text !== '' ? { kind: 'error', text, actions: [{ label: texts.retry, onPress: retry }] } : null, {
    surface: 'device-picker',
    active: visible,
  });
  return (
    <>
      {!selectionRequired && <CurrentComputer computers={computers} onSwitch={choice.show} />}
      <StatusModal
        visible={visible}
        transparent={!selectionRequired}
        aboveAllPages={selectionRequired}
        onRequestClose={selectionRequired ? leaveApp : choice.hide}
      >
        <DevicePicker computers={computers} choice={choice} selectionRequired={selectionRequired} onFailureHistory={onFailureHistory} />
      </StatusModal>
    </>
  );
}
