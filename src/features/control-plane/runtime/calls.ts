// The ways out of the phone: to the account service, the cloud server and the computer. Every generation has its own, so a
// retired one cannot answer for its successor's tokens and reads.
import { createAccountClient } from '../clients/account-client';
import { createAccountRequests } from '../clients/account-requests';
import { createCloudTransport } from '../clients/cloud-transport';
import { createEngineRequests } from '../clients/engine-requests';
import { createEngineTransports } from '../clients/engine-transports';
import { createPcRuntimeClient } from '../clients/pc-runtime-client';
import { createTokenRefresh } from '../clients/token-refresh';
import { createReadEpochService } from '../realtime/read-epoch-service';
import type { ProcessServices } from './dependencies';

export function createCalls({ platform, diagnostics: { metering } }: Pick<ProcessServices, 'platform' | 'diagnostics'>) {
  // Not the generation's own clock: a call that outlives it still ends in time.
  const { http, clock, random, digest } = platform;
  const refresh = createTokenRefresh();
  const transports = createEngineTransports();
  const readEpochs = createReadEpochService();
  const { currentReadEpoch } = readEpochs;
  const cloud = createCloudTransport({ http, clock, refresh });
  const engine = createEngineRequests({ clock, transports, cloud, refresh, metering, currentReadEpoch });
  return {
    refresh,
    transports,
    readEpochs,
    cloud,
    engine,
    computer: createPcRuntimeClient({
      engine,
      clock,
      random,
      transports,
      currentReadEpoch,
      digest: digest.bytes,
      // Nothing reads the links that apps offer to each other yet.
      readAppLinkContract: () => ({ actions: [], errors: [] }),
    }),
    account: createAccountClient(createAccountRequests({ clock, cloud, refresh, currentReadEpoch, metering })),
  };
}
export type Calls = ReturnType<typeof createCalls>;
