// Every call to the computer passes here: one call, one road at a time, one answer.
//
//   direct only? → a way must exist     data channel → on its failure a read goes on, a write ends     HTTP: LAN, tunnel, cloud
//
// A read may go out again, within the same time limit. A write never does, except when it provably did not leave the phone.
import type { Clock } from '../../../../lib/clock';
import { abortError } from '../../../../lib/coded-error';
import { DEFAULT_REQUEST_TIMEOUT_MS, getRequestBudget, RequestBudget } from '../../../../lib/request-budget';
import { buildOperation, type OperationId, type OperationParams, type OperationReply } from '../../../../shared/agent-contract/operations';
import type { RuntimeConfig } from '../core/runtime-config';
import { createDataChannelAttempt } from './data-channel-attempt';
import { passDirectOnlyGate } from './direct-only-gate';
import { isGet, type EngineCall, type EngineRequestOptions } from './engine-request-options';
import { createHttpAttempt, type HttpAttemptDeps } from './http-attempt';
import { addressOperation } from './model/engine-address';
import { isPreparedDirectConfig } from './model/prepared-config';
import { startRequestRecord } from './request-record';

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

export function createEngineRequests(deps: EngineRequestsDeps): EngineRequests {
  const { clock, transports, currentReadEpoch } = deps;
  const overDataChannel = createDataChannelAttempt(transports, clock);
  const overHttp = createHttpAttempt(deps);

  async function requestInner(call: EngineCall): Promise<unknown> {
    call.budget.remaining();
    if (call.options.directOnly === true) await passDirectOnlyGate(call, transports);
    const headers = headersOf(call.options);
    const { reply } = (await overDataChannel(call, headers)) ?? (await overHttp(call, headers));
    return reply;
  }

  async function request(baseUrl: string, path: string, options: EngineRequestOptions, attempt: Attempt): Promise<unknown> {
    const { token, budget: parent, timeoutMs } = options;
    const isRead = isGet(options) || options.controlRead === true;
    const epoch = currentReadEpoch();
    const owners = [options.signal, isRead ? epoch.signal : undefined];
    const record = startRequestRecord(deps, path, options, isRead && Boolean(token) && !attempt.isRepeat);
    const budget = parent?.ofCall(owners, timeoutMs) ?? new RequestBudget(clock, timeoutMs ?? DEFAULT_REQUEST_TIMEOUT_MS, owners);
    const repeat = (fresh: string) => {
      // Both together have the time of the one.
      const again = { ...record.options, token: fresh, budget, signal: budget.signal, timeoutMs: Infinity };
      return request(baseUrl, path, again, { ...attempt, isRepeat: true });
    };
    const call: EngineCall = {
      baseUrl,
      path,
      budget,
      isRead,
      readEpoch: epoch.id,
      preparedLan: attempt.preparedLan,
      // Only text travels over the data channel.
      options: { ...record.options, skipRtc: options.skipRtc === true || options.body instanceof Uint8Array },
      ...(attempt.isRepeat ? {} : { repeat }),
    };
    try {
      const reply = await budget.run(() => requestInner(call));
      if (isRead && currentReadEpoch().id !== epoch.id) throw abortError('stale_read_cancelled');
      record.succeeded(reply);
      return reply;
    } catch (error) {
      record.failed(error);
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
