import { useEffect, useSyncExternalStore } from 'react';
import { resolveTransportCapabilities } from '../../features/control-plane/connection/model/transport-capabilities';
import { appState } from '../../platform/app-state';
import { useApp } from '../shell/app-core';

/**
 * While it is `wanted`, the list of apps is asked for again whenever it may have changed: the computer is there, or says that its apps
 * are others; a road has come on which the market answers; the user is back.
 */
export function useAppsInStep(wanted = true): void {
  const refreshApps = useApp((state) => state.refreshApps);
  const connected = useApp((state) => state.connectionState === 'connected');
  const direct = useApp((state) => resolveTransportCapabilities(state).appRpcCapable);
  const version = useApp((state) => state.extCatalogVersion);
  const inFront = useSyncExternalStore(appState.subscribe, () => appState.current() === 'active');
  useEffect(() => {
    // What is known stays on screen meanwhile, and when nothing comes.
    if (wanted && connected && inFront) refreshApps().catch(() => undefined);
  }, [refreshApps, wanted, connected, direct, version, inFront]);
}
