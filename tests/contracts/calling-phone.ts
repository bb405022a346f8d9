// The part of the app that calls computers, in front of the sandbox: no store, no recovery, one computer at a time.
import type { Clock } from '../../lib/clock';
import { createSeededRandom } from '../../lib/random';
import { sha256Hex } from '../../lib/sha256';
import { createAdmissions } from '../../src/features/control-plane/clients/admissions';
import { createCloudTransport } from '../../src/features/control-plane/clients/cloud-transport';
import { createEngineRequests, type ReadEpoch } from '../../src/features/control-plane/clients/engine-requests';
import { createEngineTransports } from '../../src/features/control-plane/clients/engine-transports';
import { createPcRuntimeClient } from '../../src/features/control-plane/clients/pc-runtime-client';
import type { TrafficRequest, TrafficSample } from '../../src/features/control-plane/clients/request-metering';
import { createTokenRefresh } from '../../src/features/control-plane/clients/token-refresh';
import type { RuntimeConfig } from '../../src/features/control-plane/core/runtime-config';
import type { Http } from '../../src/platform/http/port';

export interface Surroundings {
  readonly http: Http;
  readonly clock: Clock;
  /**
   * Only the two base addresses come from outside; the rest of the configuration is fixed below.
   */
  readonly settings: Pick<RuntimeConfig, 'accountBaseUrl' | 'serverBaseUrl'>;
}

/**
 * Builds the cloud transport, the engine requests and the client on one shared refresh and one
 * shared transports object. That is why signIn and joinLan only have to register a handler there
 * for the requests of this phone to find it.
 */
export function createCallingPhone({ http, clock, settings }: Surroundings) {
  const refresh = createTokenRefresh();
  const transports = createEngineTransports();
  const cloud = createCloudTransport({ http, clock, refresh });
  const traffic: TrafficSample[] = [];
  const requests: TrafficRequest[] = [];
  // The id and its controller are replaced together and never changed in place, so an id always
  // belongs to one signal.
  let readEpoch = { id: 1, controller: new AbortController() };
  // Makes a new object on each call: a read keeps the signal it was given, while the next one gets
  // the epoch current by then.
  const currentReadEpoch = (): ReadEpoch => ({ id: readEpoch.id, signal: readEpoch.controller.signal });
  const engine = createEngineRequests({
    clock,
    transports,
    cloud,
    refresh,
    admissions: createAdmissions(clock),
    currentReadEpoch,
    metering: {
      // Samples and requests land in the two arrays handed out below, where a test can read what
      // was metered.
      recordTraffic: (sample) => traffic.push(sample),
      recordTrafficRequest: (request) => requests.push(request),
      trafficRequestOwner: () => 'owner',
      // Drops the query: /agent/sessions?limit=50 is filed as /agent/sessions.
      classifyRestPath: (path) => path.replace(/\?.*/, ''),
      reportGiantPayload: () => undefined,
    },
  });
  // Has no lanBaseUrl, and its absence is what marks the tunnel; joinLan answers a copy that has
  // one.
  const config: RuntimeConfig = {
    ...settings,
    environment: 'test',
    deviceId: 'pc-studio',
    pcBaseUrl: '',
    workspacePath: '/Users/晓禾/lantern',
  };
  return {
    refresh,
    transports,
    cloud,
    engine,
    traffic,
    requests,
    /** Through the cloud server's tunnel. */
    config,
    client: createPcRuntimeClient({
      engine,
      clock,
      transports,
      currentReadEpoch,
      random: createSeededRandom(1),
      // The hash is computed at once and wrapped in a promise, since the client expects an
      // asynchronous digest.
      digest: (bytes) => Promise.resolve(sha256Hex(bytes)),
    }),
    /** Ends every read under way, as a change of account or computer does. */
    rotateReadEpoch() {
      const { id, controller } = readEpoch;
      // The new epoch is in place before the old one is aborted. Abort listeners run at once, and
      // one that starts another read must get the new signal, not the one just ended.
      readEpoch = { id: id + 1, controller: new AbortController() };
      controller.abort();
    },
    /** Answers the access token, and keeps the login alive from then on. */
    async signIn(phone = '13800138001', password = 'Orvo2027'): Promise<string> {
      const ask = async (path: string, body: object) => {
        const headers = { 'Content-Type': 'application/json' };
        const reply = await cloud.boundedFetch(`${settings.accountBaseUrl}${path}`, {
          method: 'POST',
          headers,
          body: JSON.stringify(body),
        });
        return JSON.parse(reply.text) as { readonly access_token: string; readonly refresh_token: string };
      };
      // Kept in a variable that the handler below shares, because each renewal replaces it.
      let login = await ask('/api/v1/auth/login/password', { phone, password, device_id: 'mob_1' });
      // Registered only after the password login has succeeded, so a failed login leaves no
      // handler behind.
      refresh.registerTokenRefreshHandler(async () => {
        const { refresh_token } = login;
        // The whole answer replaces the old login, so the next renewal sends the refresh token
        // that came with this one. If the request fails, the old login stays.
        login = await ask('/oauth/token', { grant_type: 'refresh_token', client_id: 'orvo-mobile', refresh_token, device_id: 'mob_1' });
        return login.access_token;
      });
      return login.access_token;
    },
    /** Moves to the local network: asks for a ticket as the app does, and answers it with the configuration. */
    async joinLan(token: string, lanBaseUrl: string): Promise<{ readonly config: RuntimeConfig; readonly ticket: string }> {
      const url = `${settings.serverBaseUrl}/api/v1/mobile/devices/${config.deviceId}/agent/auth/lan/ticket`;
      // The ticket is asked for over the cloud with the access token; calls on the local network
      // then carry the ticket instead.
      const reply = await cloud.cloudTransportFetch(url, token, { method: 'POST', body: '{"device_id":"mob_1"}' });
      const { access_token: ticket } = JSON.parse(reply.text) as { readonly access_token: string };
      // The address stays the one given here, and renew answers null, so this phone has no second
      // ticket to offer when the first is no longer accepted.
      transports.registerLanTransportHandler({ currentLanBaseUrl: () => lanBaseUrl, renew: () => Promise.resolve(null) });
      // A copy, so phone.config keeps going through the tunnel and a test can use both roads side
      // by side.
      return { config: { ...config, lanBaseUrl }, ticket };
    },
  };
}
