import { useEffect } from 'react';
import { resolveTransportCapabilities } from '../../features/control-plane/connection/model/transport-capabilities';
import { useOrvoStore } from '../shell/app-core';
import { useAppsInStep } from './use-apps-in-step';

/** While they are `wanted`, the favourites and the apps they name are kept as others have them: what was marked on the computer shows here. */
export function useFavoritesInStep(wanted: boolean): void {
  const refresh = useOrvoStore((state) => state.refreshMobileFavorites);
  const direct = useOrvoStore((state) => resolveTransportCapabilities(state).appRpcCapable);
  const version = useOrvoStore((state) => state.extCatalogVersion);
  useAppsInStep(wanted);
  useEffect(() => {
    // What fails is told beside the apps.
    if (wanted && direct) refresh().catch(() => undefined);
  }, [wanted, direct, version, refresh]);
}
