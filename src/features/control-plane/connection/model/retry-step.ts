import type { RuntimeData } from '../../core/state';
import { isRecoveryExhausted } from './connection-path-view';

type RetryStep = 'read computers' | 'look again' | 'connect';

/** What helps when the user wants the connection now: the least that can. */
export function retryStep({
  runtimeConfig,
  connectionFence,
  notice,
}: Pick<RuntimeData, 'runtimeConfig' | 'connectionFence' | 'notice'>): RetryStep {
  if (runtimeConfig.deviceId === '') return 'read computers';
  return connectionFence === 'manual_recovery' || isRecoveryExhausted(notice) ? 'connect' : 'look again';
}
