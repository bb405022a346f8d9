// The ways out of the phone: to the account service, the cloud server and the computer. Every generation has its own, so a
// retired one cannot answer for its successor's tokens and reads.
import type { Clock } from '../../../../lib/clock';
import type { Random } from '../../../../lib/random';
import type { Http } from '../../../platform/http/port';
import { createAccountClient } from '../clients/account-client';
import { createAccountRequests, type AccountMetering } from '../clients/account-requests';
import { computerCalls } from '../clients/calls/computer';
import { publish } from '../clients/calls/engine-caller';
import { createCloudTransport } from '../clients/cloud-transport';
import { createEngineRequests } from '../clients/engine-requests';
import { createEngineTransports } from '../clients/engine-transports';
import type { RequestMetering } from '../clients/request-metering';
import { createTokenRefresh } from '../clients/token-refresh';
import { createReadEpochService } from '../realtime/read-epoch-service';

export interface CallsDeps {
  readonly http: Http;
  /** Not the generation's own: a call that outlives it still ends in time. */
  readonly clock: Clock;
  readonly random: Random;
  readonly metering: RequestMetering & AccountMetering;
}

export function createCalls({ http, clock, random, metering }: CallsDeps) {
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
    computers: publish(computerCalls(clock, random), engine),
    account: createAccountClient(createAccountRequests({ clock, cloud, refresh, currentReadEpoch, metering })),
  };
}
export type Calls = ReturnType<typeof createCalls>;
