// How well the phone is connected to its computer, from the least to the most.
import type { RuntimeData } from '../../core/state';

type Path = Pick<RuntimeData, 'connectionState' | 'realtimeHealth' | 'realtimeSyncStatus'>;

/** On its way there: what a road carries is known once events arrive on it. */
export const isOpening = ({ connectionState, realtimeHealth }: Pick<Path, 'connectionState' | 'realtimeHealth'>): boolean =>
  connectionState === 'connecting' || (connectionState === 'connected' && realtimeHealth !== 'live');

/** A call to the computer goes out now, instead of waiting for a road. */
export const isInReach = ({ accessToken, connectionState }: Pick<RuntimeData, 'accessToken' | 'connectionState'>): boolean =>
  accessToken !== null && connectionState === 'connected';

/** Events arrive, too, and the computer has time for questions that nobody waits for. */
export const canStartAutomaticRead = ({ connectionState, realtimeHealth, realtimeSyncStatus }: Path): boolean =>
  connectionState === 'connected' && realtimeHealth === 'live' && (realtimeSyncStatus === 'ready' || realtimeSyncStatus === 'idle');

/** And the app is in step. */
export const isHealthy = ({ connectionState, realtimeHealth, realtimeSyncStatus }: Path): boolean =>
  connectionState === 'connected' && realtimeHealth === 'live' && realtimeSyncStatus === 'ready';
