// Sends a call over HTTP, to the computer on the local network or to the cloud server.
//
// A write goes out once, even if its key turns out to have expired. So the key is renewed in time, and after a pause a small question
// goes ahead to see whether it still holds.
import { utf8ByteLength } from '../../../../lib/utf8';
import { buildOperation } from '../../../../shared/agent-contract/operations';
import type { Admissions } from './admissions';
import type { CloudTransport } from './cloud-transport';
import { isRepeatable, type Answer, type EngineCall } from './engine-request-options';
import type { EngineTransports } from './engine-transports';
import { devicePathIn, isTunnelPath, relayPrefixForMeter } from './model/engine-address';
import { LanTransportLostError, OrvoRequestError } from './model/request-errors';
import type { RouteLabel } from './model/request-metric';
import type { RequestMetering } from './request-metering';
import type { TokenRefresh } from './token-refresh';

export interface HttpAttemptDeps {
  readonly transports: EngineTransports;
  readonly cloud: Pick<CloudTransport, 'boundedFetch'>;
  readonly refresh: Pick<TokenRefresh, 'ensureFreshToken'>;
  readonly metering: RequestMetering;
  readonly admissions: Admissions;
}

const KNOCK_LIMIT_MS = 2000;
const { encodedPath: KNOCK } = buildOperation('pcRuntimeClient.getPowerMode', {});

const sizeOf = (body: string | Uint8Array = '') => (typeof body === 'string' ? utf8ByteLength(body) : body.length);

export function createHttpAttempt({ transports, cloud, refresh, metering, admissions }: HttpAttemptDeps) {
  const labelOf = ({ baseUrl, path }: EngineCall): RouteLabel => {
    if (transports.getLanTransportHandler()?.currentLanBaseUrl() === baseUrl) return 'lan';
    return isTunnelPath(path) ? 'tunnel' : 'cloud';
  };

  /** A token that may open what the one used no longer opens. */
  async function renewed({ baseUrl, budget, readEpoch }: EngineCall, used: string, label: RouteLabel): Promise<string | null> {
    if (label === 'lan') return transports.renewLanTicket({ baseUrl, token: used, readEpoch, signal: budget.signal, budget });
    const token = await refresh.ensureFreshToken(used);
    return token === used ? null : token;
  }

  /** Whether a key still opens the door; undefined when nobody answers. */
  async function opens(key: string, { baseUrl, path, budget }: EngineCall): Promise<boolean | undefined> {
    const question = { headers: { Authorization: `Bearer ${key}` }, signal: budget.signal };
    const limit = Math.min(KNOCK_LIMIT_MS, budget.remaining());
    const answer = await cloud.boundedFetch(`${baseUrl}${devicePathIn(path)}${KNOCK}`, question, limit).catch(() => undefined);
    budget.remaining();
    return answer && answer.status !== 401;
  }

  /** The key with which a call will be let in. The computer has not heard of the call yet when this fails. */
  async function keyFor(call: EngineCall, road: RouteLabel): Promise<string | undefined> {
    const { options, budget } = call;
    const { token } = options;
    if (!token || isRepeatable(options) || road === 'cloud' || admissions.isSure(token)) return token;
    const isEnding = admissions.isEnding(token);
    // A key that is about to expire need not be tried. But at home somebody has to be there who can renew it.
    const isOpen = isEnding && road !== 'lan' ? false : await opens(token, call);
    // The cloud may just have missed the question. At home no answer means that nobody is there.
    if (isOpen === undefined && road === 'lan') throw new LanTransportLostError({ isSilent: true });
    if (isOpen !== false && !isEnding) return token;
    const fresh = await renewed(call, token, road);
    budget.remaining();
    if (fresh === null && road === 'lan') throw new LanTransportLostError();
    return fresh ?? token;
  }

  return async function attempt(call: EngineCall, given: Readonly<Record<string, string>>): Promise<Answer> {
    const { baseUrl, path, options, budget, repeat } = call;
    const { method, body, onArriving } = options;
    const road = labelOf(call);
    options.onTransport?.(road);
    const token = await keyFor(call, road);
    const headers = token ? { ...given, Authorization: `Bearer ${token}` } : given;
    const request = { method, headers, body, onArriving, signal: budget.signal };
    const answer = await cloud.boundedFetch(`${baseUrl}${path}`, request, budget.remaining());
    options.onStatus?.(answer.status);
    // The local network may have come or gone meanwhile.
    const transport = labelOf(call);
    const category = metering.classifyRestPath(relayPrefixForMeter(path));
    const sent = sizeOf(body);
    if (sent > 0) metering.recordTraffic({ transport, dir: 'up', category, bytes: sent });

    if (answer.status === 401 && token && repeat !== undefined) {
      const renewal = renewed(call, token, transport);
      // A write is never repeated by itself: the new token is for the user's next try.
      if (!isRepeatable(options)) renewal.catch(() => undefined);
      else {
        const fresh = await renewal;
        budget.remaining();
        if (fresh !== null) return { reply: await repeat(fresh) };
        if (transport === 'lan') throw new LanTransportLostError();
      }
    }
    if (answer.status < 200 || answer.status > 299) throw new OrvoRequestError(answer.status, answer.text);
    if (token) admissions.note(token);
    if (answer.status === 204) return { reply: undefined };

    const bytes = utf8ByteLength(answer.text);
    options.onBytes?.(bytes);
    metering.recordTraffic({ transport, dir: 'down', category, bytes, sampleHead: answer.text });
    metering.reportGiantPayload('rest', relayPrefixForMeter(path), bytes);
    return { reply: options.rawText === true ? answer.text : (JSON.parse(answer.text) as unknown) };
  };
}
