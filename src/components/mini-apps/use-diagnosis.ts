import { useState } from 'react';
import { formatTransportEvent } from '../../features/control-plane/diagnostics/model/transport-event';
import { clipboard } from '../../platform/clipboard';
import { clock } from '../../platform/clock';
import { useCore } from '../shell/app-core';
import { BUILD_STAMP } from '../shell/open';
import { appTexts } from './texts';

const EVENTS = 30;

/** A button that copies what helps to find out why an app does not open. */
export function useDiagnosis(appId: string, error: string | undefined) {
  const { store } = useCore();
  const [isCopied, setCopied] = useState(false);
  const copy = async () => {
    const { transportMode, connectionState, networkType, runtimeConfig, getTransportEvents } = store.getState();
    const facts = {
      kind: 'orvo-mobile-diag',
      at: new Date(clock.wall()).toISOString(),
      appVersion: BUILD_STAMP,
      env: runtimeConfig.environment,
      transport: { mode: transportMode, connection: connectionState, network: networkType },
      context: `app-view:${appId} error`,
      error: error ?? null,
      counters: {},
      extra: {},
      recentEvents: getTransportEvents().slice(0, EVENTS).map(formatTransportEvent),
    };
    await clipboard.setText(JSON.stringify(facts, null, 2));
    setCopied(true);
  };
  return { icon: 'copy', label: isCopied ? appTexts.copied : appTexts.copyDiagnosis, onPress: () => void copy() } as const;
}
