import { connectionPathView } from '../../features/control-plane/connection/model/connection-path-view';
import type { RuntimeData } from '../../features/control-plane/core/state';

/** For `useApp(useShallow(…))`. */
export const selectPath = (state: RuntimeData) =>
  connectionPathView({
    ...state,
    hasAccount: state.accountUser !== null,
    hasDevice: state.runtimeConfig.deviceId !== '',
    deviceSelection: state.deviceSelectionState,
    syncStatus: state.realtimeSyncStatus,
  });
