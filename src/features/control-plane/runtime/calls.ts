// The ways out of the phone: to the account service, the cloud server and the computer. Every generation has its own, so a
// retired one cannot answer for its successor's tokens and reads.
import { createAccountClient } from '../clients/account-client';
import { createAccountRequests } from '../clients/account-requests';
import { createAdmissions } from '../clients/admissions';
import { createCloudTransport } from '../clients/cloud-transport';
import { createEngineRequests, type EngineRequests } from '../clients/engine-requests';
import { createEngineTransports } from '../clients/engine-transports';
import { createPcRuntimeClient } from '../clients/pc-runtime-client';
import { sealExits } from '../clients/sealed-exits';
import { createTokenRefresh } from '../clients/token-refresh';
import { createHandOver } from '../peers/hand-over';
import { createOpenChannel, type OfferRoute } from '../peers/open-channel';
import { createProbeLan } from '../peers/probe-lan';
import { createReadEpochService } from '../realtime/read-epoch-service';
import type { ProcessServices } from './dependencies';

type CallsDeps = Pick<ProcessServices, 'platform' | 'diagnostics' | 'transportLog' | 'turnCredentials' | 'warn'>;

export function createCalls({ platform, diagnostics, transportLog, turnCredentials: turn, warn }: CallsDeps) {
  // Not the generation's own clock: a call that outlives it still ends in time.
  const { http, clock, random, digest, peerConnections: connections } = platform;
  const { metering, telemetry } = diagnostics;
  const { logTransportEvent: log } = transportLog;
  const refresh = createTokenRefresh();
  const transports = createEngineTransports();
  const readEpochs = createReadEpochService();
  const { currentReadEpoch } = readEpochs;
  const cloud = createCloudTransport({ http, clock, refresh });
  const admissions = createAdmissions(clock);
  const exits = { clock, transports, cloud, refresh, metering, admissions, currentReadEpoch };
  const engine = createEngineRequests(exits);
  /** Another way for the offers of a channel, while there is one. */
  let route: OfferRoute | null = null;
  const computerOver = (requests: EngineRequests) =>
    createPcRuntimeClient({
      engine: requests,
      clock,
      random,
      transports,
      currentReadEpoch,
      digest: digest.bytes,
    });
  return {
    refresh,
    admissions,
    transports,
    readEpochs,
    cloud,
    engine,
    computer: computerOver(engine),
    /** The same questions for what nobody else may read. */
    sealedComputer: computerOver(createEngineRequests(sealExits(exits))),
    commitHandover: createHandOver(cloud.boundedFetch),
    probeLanEngine: createProbeLan({ clock, send: cloud.boundedFetch }),
    establishWebRtcTransport: createOpenChannel({
      clock,
      random,
      digest,
      connections,
      turn,
      telemetry,
      metering,
      log,
      warn,
      linkSignalRoute: async (...attempt) => (await route?.(...attempt)) ?? null,
    }),
    signalRoutes: {
      register(next: OfferRoute | null) {
        route = next;
      },
    },
    account: createAccountClient(createAccountRequests({ clock, cloud, refresh, currentReadEpoch, metering })),
  };
}
export type Calls = ReturnType<typeof createCalls>;
