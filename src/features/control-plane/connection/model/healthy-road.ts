import type { RuntimeData } from '../../core/state';

type Path = Pick<RuntimeData, 'connectionState' | 'realtimeHealth' | 'realtimeSyncStatus'>;

/** Calls get through, events arrive, and the app is in step. */
export const isHealthy = ({ connectionState, realtimeHealth, realtimeSyncStatus }: Path): boolean =>
  connectionState === 'connected' && realtimeHealth === 'live' && realtimeSyncStatus === 'ready';

/** The computer has time for questions that nobody waits for. */
export const canStartAutomaticRead = ({ connectionState, realtimeHealth, realtimeSyncStatus }: Path): boolean =>
  connectionState === 'connected' && realtimeHealth === 'live' && (realtimeSyncStatus === 'ready' || realtimeSyncStatus === 'idle');
