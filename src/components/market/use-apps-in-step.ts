import { useEffect, useEffectEvent } from 'react';
import { resolveTransportCapabilities } from '../../features/control-plane/connection/model/transport-capabilities';
import { lookPause } from '../../features/control-plane/core/look-pause';
import { clock } from '../../platform/clock';
import { sites } from '../../platform/sites';
import { useBeat } from '../page-work/use-beat';
import { useRead } from '../page-work/use-read';
import { useOrvoStore } from '../shell/app-core';
import { useForeground } from '../shell/use-foreground';

const SOON_MS = 300;

/**
 * While it is `wanted`, the list of apps is read again whenever it may have changed: the computer is there again, or says that its apps
 * have changed; the market can be reached now; the user is back; or the last read has failed. What is known stays in the store meanwhile.
 */
export function useAppsInStep(wanted = true) {
  const refresh = useOrvoStore((state) => state.refreshMobileApps);
  const refreshNow = useOrvoStore((state) => state.refreshAppsNow);
  const connected = useOrvoStore((state) => state.connectionState === 'connected');
  const direct = useOrvoStore((state) => resolveTransportCapabilities(state).appRpcCapable);
  const version = useOrvoStore((state) => state.extCatalogVersion);
  const inFront = useForeground();
  const { loading, error, again } = useRead(async () => {
    await refresh();
    return true;
  }, false);
  const begin = useEffectEvent(() => void again());
  useEffect(() => {
    if (!wanted || !inFront) return undefined;
    begin();
    // The user may tap one of them soon, but sees them first.
    return clock.schedule(sites.prepare, SOON_MS);
  }, [wanted, inFront, connected, direct, version]);
  const lookAgain = async () => {
    // Until that has worked, the page goes on showing why it is empty.
    await refresh();
    await again();
  };
  useBeat(lookAgain, wanted && inFront && connected && error !== null && lookPause);
  return {
    loading,
    error,
    /** The user wants to know, whenever it was asked last. */
    async again() {
      await refreshNow().catch(() => undefined);
      await again();
    },
  };
}
