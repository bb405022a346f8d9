import { useEffect, useRef, useState, useSyncExternalStore } from 'react';
import { useStore } from 'zustand';
import { useShallow } from 'zustand/react/shallow';
import { useAppViewPool } from '../../features/app-shell/app-view-pool';
import { CONNECTION_COPY } from '../../features/control-plane/connection/model/connection-copy';
import { deviceConnectionLocale } from '../../features/control-plane/connection/model/connection-path-view';
import { appState } from '../../platform/app-state';
import type { StoreOf } from '../shell/store-of';
import { chatStatusOwner } from './chat-status-owner';
import { healthFactsOf } from './health-notice';
import { useChatStatusNotice } from './use-chat-status-notice';
import { useHealthNotice } from './use-health-notice';

interface GlobalHealthSourceProps {
  readonly store: StoreOf<{ readonly connect: () => Promise<unknown>; readonly refreshAvailableDevices: () => Promise<unknown> }>;
  /** Looks after a connection that has not been given up. */
  readonly reconcile: () => void;
  /** Opens the page where a computer is chosen. */
  readonly chooseDevice: () => void;
  /** The user has been told of trouble with the link. */
  readonly noteTrouble: () => void;
}

const copy = () => CONNECTION_COPY[deviceConnectionLocale()];

/** Publishes the one notice about computer, connection and sync. */
export function GlobalHealthSource({ store, reconcile, chooseDevice, noteTrouble }: GlobalHealthSourceProps) {
  const facts = useStore(store, useShallow(healthFactsOf));
  const owner = useStore(store, chatStatusOwner);
  const appInFront = useAppViewPool((pool) => pool.activeId !== null);
  const foreground = useSyncExternalStore(appState.subscribe, () => appState.current() === 'active');
  const [ownerRevision, setOwnerRevision] = useState(0);
  useEffect(
    () =>
      store.subscribe((state, previous) => {
        if (chatStatusOwner(state) !== chatStatusOwner(previous)) setOwnerRevision((revision) => revision + 1);
      }),
    [store],
  );

  const connecting = useRef(false);
  const retry = (recovering: boolean, latch: () => void) => {
    const state = store.getState();
    const now = healthFactsOf(state);
    if (!now.hasDevice || (!now.exhausted && !recovering)) {
      void state.refreshAvailableDevices();
      if (now.hasDevice) reconcile();
      return;
    }
    if (connecting.current) return;
    connecting.current = true;
    latch();
    const end = () => {
      connecting.current = false;
    };
    state.connect().then(end, end);
  };
  const notice = useHealthNotice(facts, {
    scope: `${owner}:${ownerRevision}`,
    copy,
    foreground,
    appInFront,
    retry,
    chooseDevice,
    noteTrouble,
  });
  useChatStatusNotice(notice, { surface: 'global-health', active: true });
  return null;
}
