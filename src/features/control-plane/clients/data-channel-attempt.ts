// Tries a call over the data channel. A channel that fails is left alone for a while; a write that failed on it stays failed,
// since nobody knows whether it arrived.
import type { Clock } from '../../../../lib/clock';
import { messageOf } from '../../../../lib/coded-error';
import { present } from '../../../../lib/json';
import { utf8ByteLength } from '../../../../lib/utf8';
import { isGet, type Answer, type EngineCall } from './engine-request-options';
import type { DataChannelTransport, DcRequest, EngineTransports } from './engine-transports';
import { tunnelledPath } from './model/engine-address';
import { DirectOnlyUnavailableError, OrvoRequestError } from './model/request-errors';

/** The longest that a read waits for the channel; the rest of its time is kept for the next road. */
const READ_WAIT_MS = 1800;
const COOLDOWN_MS = 5000;
const TRANSPORT_FAILURES = new Set(['rtc_request_timeout', 'rtc_closed', 'rtc_send_failed']);

type DataChannelAttempt = (call: EngineCall, headers: Readonly<Record<string, string>>) => Promise<Answer | null>;

/** The result answers null when the call has to take another road. */
export function createDataChannelAttempt(transports: EngineTransports, clock: Clock): DataChannelAttempt {
  const coolUntil = new WeakMap<DataChannelTransport, number>();

  async function ask(transport: DataChannelTransport, request: DcRequest, call: EngineCall): Promise<Answer> {
    const { baseUrl, options, budget, readEpoch, repeat } = call;
    const { status, bodyText } = await transport.request(request);
    budget.remaining();
    coolUntil.delete(transport);
    options.onStatus?.(status);
    if (status === 401 && isGet(options) && options.token && repeat !== undefined) {
      const token = await transports.renewLanTicket({ baseUrl, token: options.token, readEpoch, signal: budget.signal, budget });
      budget.remaining();
      if (token !== null) return { reply: await repeat(token) };
    }
    if (status < 200 || status > 299) throw new OrvoRequestError(status, bodyText);
    if (status === 204) return { reply: undefined };
    options.onBytes?.(utf8ByteLength(bodyText));
    return { reply: options.rawText === true ? bodyText : (JSON.parse(bodyText) as unknown) };
  }

  return async (call, headers) => {
    const { options, budget, isRead } = call;
    const transport = transports.getWebRtcTransport();
    const cooling = transport !== null && options.directOnly !== true && (coolUntil.get(transport) ?? 0) > clock.monotonic();
    if (cooling) options.onFallback?.('rtc_business_cooldown');
    const path = tunnelledPath(call.path);
    if (transport === null || cooling || options.skipRtc === true || path === undefined) return null;

    options.onTransport?.('dc');
    const [, pathname = path, query] = /^([^?]*)\?(.*)$/s.exec(path) ?? [];
    const left = budget.remaining();
    const mayFallBack = isRead && options.directOnly !== true;
    const { 'X-Fenn-Workspace': workspace, 'Content-Type': contentType } = headers;
    const request = {
      method: options.method ?? 'GET',
      path: pathname,
      headers: present({ 'X-Fenn-Workspace': workspace, 'Content-Type': contentType }),
      signal: budget.signal,
      timeoutMs: mayFallBack ? Math.min(READ_WAIT_MS, Math.max(1, Math.floor(left / 2))) : left,
      ...present({ query: query || undefined, bodyText: typeof options.body === 'string' ? options.body : undefined }),
    };
    try {
      return await ask(transport, request, call);
    } catch (error) {
      budget.remaining();
      const failure = messageOf(error);
      if (failure === 'rtc_frame_too_large') {
        // Nothing has left the phone yet, so even a write may go another way.
        if (options.directOnly === true) throw new DirectOnlyUnavailableError('直连请求过大，不能回落云中继');
        return null;
      }
      if (options.directOnly === true || !TRANSPORT_FAILURES.has(failure)) throw error;
      coolUntil.set(transport, clock.monotonic() + COOLDOWN_MS);
      if (!mayFallBack) throw error;
      options.onFallback?.(failure);
      return null;
    }
  };
}
