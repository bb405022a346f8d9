import type { CloudAccess } from '../../peers/cloud-access';
import type { Core } from '../../runtime/core';
import type { Ask } from '../../runtime/services';
import type { Search } from './race';

/** In whose name a search for a road asks the cloud. */
export const createCloudAccess =
  ({ calls, read }: Pick<Core, 'calls' | 'read'>, ask: Ask<'phone'>) =>
  async ({ config, token }: Search): Promise<CloudAccess> => ({
    config,
    accessToken: token,
    accountId: read().accountUser?.id ?? null,
    phoneId: await ask.phone.ensureDeviceSessionId(),
    send: calls.cloud.cloudTransportFetch,
  });
