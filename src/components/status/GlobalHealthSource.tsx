import { useEffect, useRef, useState } from 'react';
import { useShallow } from 'zustand/react/shallow';
import { deviceCopy } from '../../features/control-plane/core/copy/copy';
import { useOrvoStore, useAppViewPool, useCore } from '../shell/app-core';
import { useForeground } from '../shell/use-foreground';
import { chatStatusOwner } from './chat-status-owner';
import { healthFactsOf } from './health-notice';
import { useChatStatusNotice } from './use-chat-status-notice';
import { useHealthNotice } from './use-health-notice';

const copy = () => deviceCopy();

/** Publishes the one notice about computer, connection and sync. `chooseDevice` opens the page where a computer is chosen. */
export function GlobalHealthSource({ chooseDevice }: { readonly chooseDevice: () => void }) {
  const { store, diagnostics } = useCore();
  const facts = useOrvoStore(useShallow(healthFactsOf));
  const owner = useOrvoStore(chatStatusOwner);
  const appInFront = useAppViewPool((pool) => pool.activeId !== null);
  const foreground = useForeground();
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
      if (now.hasDevice) void state.reconcileForegroundTransport();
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
    noteTrouble: diagnostics.telemetry.noteLinkBannerShown,
  });
  useChatStatusNotice(notice, { surface: 'global-health', active: true });
  return null;
}
