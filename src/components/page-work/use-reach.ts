import { isInReach } from '../../features/control-plane/connection/model/how-connected';
import { useOrvoStore } from '../shell/app-core';
import { useForeground } from '../shell/use-foreground';
import { useLasting } from './use-lasting';

/** Longer than it takes to connect again after a while in the background. */
const AWAY_MS = 2000;

/**
 * Whether the chosen computer can be reached, as a page tells it. Most losses are over before anybody has read of them: at first they are
 * "between", and the page stays as it is.
 */
export function useReach(): 'near' | 'between' | 'away' {
  const isForeground = useForeground();
  const isNear = useOrvoStore(isInReach);
  const hasComputer = useOrvoStore(({ runtimeConfig }) => runtimeConfig.deviceId !== '');
  const hasFailed = useOrvoStore(({ connectionState }) => connectionState === 'error');
  const isAway = useLasting(isForeground && hasComputer && !isNear, AWAY_MS, hasFailed);
  if (isNear) return 'near';
  return isAway || !hasComputer ? 'away' : 'between';
}
