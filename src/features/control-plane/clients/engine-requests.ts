// Every call to the computer passes here: one call, one road at a time, one answer.
//
//   direct only? → a way must exist     data channel → on its failure a read goes on, a write ends     HTTP: LAN, tunnel, cloud
//
// A read may go out again, within the same time limit. A write never does, except when it provably did not leave the phone.
import type { Clock } from '../../../../lib/clock';
import { abortError } from '../../../../lib/coded-error';
import { fieldsOf, present } from '../../../../lib/json';
import { DEFAULT_REQUEST_TIMEOUT_MS, getRequestBudget, RequestBudget } from '../../../../lib/request-budget';
import { buildOperation, type OperationId, type OperationParams, type OperationReply } from '../../../../shared/agent-contract/operations';
import type { RuntimeConfig } from '../core/runtime-config';
import { createDataChannelAttempt } from './data-channel-attempt';
import { passDirectOnlyGate } from './direct-only-gate';
import { isGet, type EngineCall, type EngineRequestOptions } from './engine-request-options';
import { createHttpAttempt, type HttpAttemptDeps } from './http-attempt';
import { addressOperation } from './model/engine-address';
import { isPreparedDirectConfig } from './model/prepared-config';
import { businessOkOf, failureOf, shownPath, type RouteLabel } from './model/request-metric';
import type { TrafficRequest } from './request-metering';

export interface ReadEpoch {
  readonly id: number;
  /** Aborts when account, computer or connection change. */
  readonly signal: AbortSignal;
}

export interface EngineRequestsDeps extends HttpAttemptDeps {
  readonly clock: Clock;
  readonly currentReadEpoch: () => ReadEpoch;
}

export interface EngineRequests {
  /** Calls one operation of the table on the road that the configuration names, and answers the checked reply. */
  operationRequest<Id extends OperationId>(
    config: RuntimeConfig,
    operationId: Id,
    params: OperationParams<Id>,
    options?: EngineRequestOptions,
  ): Promise<OperationReply<Id>>;
  /** For calls outside the table. */
  request(baseUrl: string, path: string, options?: EngineRequestOptions): Promise<unknown>;
}

interface Attempt {
  readonly preparedLan: boolean;
  readonly isRepeat: boolean;
}

const FIRST: Attempt = { preparedLan: false, isRepeat: false };
const CACHE_OUTCOMES = ['snapshot', 'diff', 'reset', 'notModified'] as const;

export function createEngineRequests(deps: EngineRequestsDeps): EngineRequests {
  const { clock, transports, metering, currentReadEpoch } = deps;
  const overDataChannel = createDataChannelAttempt(transports, clock);
  const overHttp = createHttpAttempt(deps);

  async function route(call: EngineCall): Promise<unknown> {
    call.budget.remaining();
    if (call.options.directOnly === true) await passDirectOnlyGate(call, transports);
    const headers = headersOf(call.options);
    const { reply } = (await overDataChannel(call, headers)) ?? (await overHttp(call, headers));
    return reply;
  }

  async function request(baseUrl: string, path: string, options: EngineRequestOptions, attempt: Attempt): Promise<unknown> {
    const { token, budget: parent, timeoutMs = DEFAULT_REQUEST_TIMEOUT_MS } = options;
    const at = clock.wall();
    const start = clock.monotonic();
    const ownerHash = metering.trafficRequestOwner();
    const isRead = isGet(options) || options.controlRead === true;
    const epoch = currentReadEpoch();
    const owners = [options.signal, isRead ? epoch.signal : undefined];
    const budget = parent?.child(owners, timeoutMs) ?? new RequestBudget(clock, timeoutMs, owners);

    const routes: RouteLabel[] = [];
    let fallback: string | undefined;
    let bytes = 0;
    let status: number | null = null;
    let isMetered = false;
    const meter = (reply?: unknown) => {
      if (isMetered) return;
      isMetered = true;
      const transport = routes.at(-1) ?? 'cloud';
      const durationMs = clock.monotonic() - start;
      const trigger = options.meterTrigger ?? 'request';
      const record = { at, path, trigger, transport, payloadBytes: bytes, durationMs, status, ...present({ ownerHash }) };
      metering.recordTrafficRequest({ ...record, ...contentOf(reply) });
    };
    const record = (outcome: { readonly status: number | null; readonly error: string | null; readonly businessOk?: boolean }) => {
      const metric = {
        at,
        path: shownPath(path),
        ms: clock.monotonic() - start,
        bytes,
        routes: [...routes],
        ...present({ fallback }),
        ...outcome,
      };
      transports.recordMetric(metric, path);
    };
    const watched: EngineRequestOptions = {
      ...options,
      onTransport(label) {
        routes.push(label);
        options.onTransport?.(label);
      },
      onFallback(reason) {
        fallback = reason;
        options.onFallback?.(reason);
      },
      onBytes(count) {
        bytes = count;
        options.onBytes?.(count);
      },
      onStatus(code) {
        status = code;
        if (code === 401 && isRead && token && !attempt.isRepeat) meter();
        options.onStatus?.(code);
      },
    };
    const call: EngineCall = {
      baseUrl,
      path,
      budget,
      isRead,
      readEpoch: epoch.id,
      preparedLan: attempt.preparedLan,
      // Only text travels over the data channel.
      options: { ...watched, skipRtc: options.skipRtc === true || options.body instanceof Uint8Array },
      ...(attempt.isRepeat
        ? {}
        : {
            repeat: (fresh: string) =>
              request(baseUrl, path, { ...watched, token: fresh, budget, signal: budget.signal }, { ...attempt, isRepeat: true }),
          }),
    };

    try {
      const reply = await budget.run(() => route(call));
      if (isRead && currentReadEpoch().id !== epoch.id) throw abortError('stale_read_cancelled');
      record({ status, error: null, ...present({ businessOk: businessOkOf(reply) }) });
      meter(reply);
      return reply;
    } catch (error) {
      record(failureOf(error));
      meter();
      throw error;
    } finally {
      budget.dispose();
    }
  }

  return {
    request: (baseUrl, path, options = {}) => request(baseUrl, path, options, FIRST),
    async operationRequest(config, operationId, params, options = {}) {
      const operation = buildOperation(operationId, params, options.body);
      const { baseUrl, path } = addressOperation(config, operation);
      const prepared = isPreparedDirectConfig(config);
      const reply = await request(
        baseUrl,
        path,
        {
          ...options,
          budget: options.budget ?? getRequestBudget(config),
          skipDirectWait: options.skipDirectWait ?? prepared,
          method: operation.method === 'GET' ? options.method : operation.method,
        },
        { isRepeat: false, preparedLan: prepared && Boolean(config.lanBaseUrl?.trim()) },
      );
      return operation.decode(reply);
    },
  };
}

function headersOf({ headers = {}, body, token, workspace = '' }: EngineRequestOptions): Readonly<Record<string, string>> {
  const directory = workspace.trim();
  return {
    ...(body === undefined || body === '' ? {} : { 'Content-Type': 'application/json' }),
    ...headers,
    ...(token ? { Authorization: `Bearer ${token}` } : {}),
    ...(directory === '' ? {} : { 'X-Fenn-Workspace': encodeURIComponent(directory) }),
  };
}

/** What a reply of the sync reads says of its own content. */
function contentOf(reply: unknown): Pick<TrafficRequest, 'cacheOutcome' | 'contentVersion'> {
  const { status, contentVersion } = fieldsOf(reply);
  return present({
    cacheOutcome: CACHE_OUTCOMES.find((outcome) => outcome === status),
    contentVersion: typeof contentVersion === 'string' ? contentVersion : undefined,
  });
}
