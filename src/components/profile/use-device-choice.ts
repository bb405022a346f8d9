// Choosing a computer: one switch at a time, and nothing of it is left when another account or service takes over.
import { useEffect, useRef, useState } from 'react';
import { isComputerDevice, type Computer } from '../../features/control-plane/account/model/computer';
import { failureText } from '../../features/control-plane/core/failure-text';
import { deviceChoiceOwner } from '../../features/control-plane/core/owner-keys';
import { identityOf } from '../../features/control-plane/core/snapshot-owner';
import type { RuntimeData } from '../../features/control-plane/core/state';
import { links } from '../../platform/links';
import { usePress } from '../page-work/use-press';
import { useCore } from '../shell/app-core';
import { deviceTexts as texts } from './texts';

/** For whom a choice is kept. */
const choiceOwnerOf = (state: RuntimeData) => deviceChoiceOwner(identityOf(state));

/** The phone works with this computer, and hears from it: there is nothing to connect. */
const isConnectedTo = ({ connectionState, realtimeHealth, runtimeConfig }: RuntimeData, deviceId: string): boolean =>
  connectionState === 'connected' && realtimeHealth === 'live' && deviceId !== '' && runtimeConfig.deviceId === deviceId;

export interface DeviceChoice {
  readonly open: boolean;
  readonly switchingId: string | null;
  readonly switchError: string | null;
  readonly downloadError: string | null;
  show(): void;
  hide(): void;
  handleSwitch(computer: Computer): Promise<void>;
  /** Reads the choice again when it could not be read, else the list of computers. */
  retry(): void;
  openDesktopDownload(): Promise<void>;
}

export function useDeviceChoice(websiteUrl: string): DeviceChoice {
  const { store } = useCore();
  const [open, setOpen] = useState(false);
  const [switchError, setSwitchError] = useState<string | null>(null);
  const [downloadError, setDownloadError] = useState<string | null>(null);
  /** The computer that is being connected. */
  const { busy: switchingId, press, drop } = usePress();
  const download = usePress();
  /** Chosen, and not reached at the first attempt. The phone goes on trying. */
  const missed = useRef('');
  const dropDownload = download.drop;

  useEffect(
    () =>
      store.subscribe((state, previous) => {
        if (isConnectedTo(state, missed.current)) {
          missed.current = '';
          setSwitchError(null);
          setOpen(false);
        }
        if (choiceOwnerOf(state) === choiceOwnerOf(previous)) return;
        drop();
        dropDownload();
        setSwitchError(null);
        setDownloadError(null);
        setOpen(false);
      }),
    [store, drop, dropDownload],
  );

  const retry = () => {
    const { deviceSelectionState, retryDeviceSelection, refreshAvailableDevices } = store.getState();
    void (deviceSelectionState === 'error' ? retryDeviceSelection() : refreshAvailableDevices());
  };
  const openDesktopDownload = () => {
    setDownloadError(null);
    return download.press('download', () => links.open(`${websiteUrl}#download`), {
      takesOver: true,
      failed() {
        setDownloadError(texts.downloadFailed(websiteUrl.replace(/^https?:\/\/|\/.*$/g, '')));
      },
    });
  };

  return {
    open,
    switchingId,
    switchError,
    downloadError,
    retry,
    openDesktopDownload,
    show() {
      setSwitchError(null);
      setOpen(true);
      void store.getState().refreshAvailableDevices();
    },
    hide() {
      setOpen(false);
    },
    async handleSwitch(computer) {
      const state = store.getState();
      if (choiceOwnerOf(state) === null || !isComputerDevice(computer) || computer.status === 'offline' || switchingId !== null) return;
      if (isConnectedTo(state, computer.id)) {
        setOpen(false);
        return;
      }
      missed.current = '';
      setSwitchError(null);
      await press(computer.id, () => state.connectToDevice(computer.id), {
        done() {
          // That the choice was kept does not say that the computer answers.
          const { connectionState, error } = store.getState();
          if (connectionState === 'connected') setOpen(false);
          else {
            missed.current = computer.id;
            setSwitchError(error || texts.failed);
          }
        },
        failed(failure) {
          setSwitchError(failureText(failure, texts.failed));
        },
      });
    },
  };
}
