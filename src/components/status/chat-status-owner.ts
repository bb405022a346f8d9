import { trimmedBase } from '../../features/control-plane/core/snapshot-owner';
import type { RuntimeData } from '../../features/control-plane/core/state';

/** Whom the app's passing states concern: another account, service or computer is another text. */
export function chatStatusOwner({ accountUser, runtimeConfig }: Pick<RuntimeData, 'accountUser' | 'runtimeConfig'>): string {
  const { environment, accountBaseUrl, serverBaseUrl, deviceId } = runtimeConfig;
  return JSON.stringify([
    'mobile-ui-status-v1',
    accountUser?.id ?? null,
    environment,
    trimmedBase(accountBaseUrl),
    trimmedBase(serverBaseUrl),
    deviceId || null,
  ]);
}
