// The paid pool at the cloud server, asked for one account and one computer. What is answered after either has changed counts for
// nothing.
import { abortError, tellUser } from '../../../lib/coded-error';
import { fieldsOf, parseJson, type JsonRecord, type Optional } from '../../../lib/json';
import { isRefusal, nothingDone, withoutEffectOffline } from '../../../lib/write-or-find';
import { refusePage } from '../control-plane/clients/model/refuse-page';
import { deviceCopy } from '../control-plane/core/copy/copy';
import type { Core } from '../control-plane/runtime/core';

type RequestOptions = Optional<{
  method: string;
  input: JsonRecord;
  headers: Readonly<Record<string, string>>;
  signal: AbortSignal;
  timeoutMs: number;
}>;

interface PoolReply {
  readonly status: number;
  readonly fields: JsonRecord;
}

export interface HeavyAccess {
  /** Names account, services and computer. */
  readonly owner: string;
  readonly deviceId: string;
  readonly base: string;
  /** Fails once another account or computer has taken over. */
  check(): void;
  /** Answers whatever the status is. */
  request(path: string, options?: RequestOptions): Promise<PoolReply>;
  /** Fails with a text for the user unless it was done. */
  fetchApi(path: string, options?: RequestOptions): Promise<JsonRecord>;
}

export const isDone = (status: number) => status >= 200 && status < 300;

/** The code says what the server thinks of it: see `isOver`. */
export function refused(text: string, status: number): Error {
  const failure = tellUser(text, { code: `http_${status}` });
  return isRefusal({ status }) ? nothingDone(failure) : failure;
}

/** There is no such order any more, so another try changes nothing. */
export const isOver = (error: unknown) => ['http_404', 'http_409', 'http_410'].includes(String(fieldsOf(error)['code']));

export function captureHeavyAccess({ active, authentication, cacheOwner, calls, read }: Core): HeavyAccess {
  const words = deviceCopy().heavy;
  const owner = cacheOwner();
  const login = authentication.read();
  const { selectedDeviceId, runtimeConfig } = read();
  const { serverBaseUrl: base } = runtimeConfig;
  if (owner === null || selectedDeviceId === null || !read().accountAccessToken) throw tellUser(words.signIn, { code: 'not_logged_in' });

  const token = (): string => {
    if (!active()) throw abortError('runtime_ended');
    const { accountAccessToken } = read();
    if (!accountAccessToken || cacheOwner() !== owner || authentication.read() !== login)
      throw tellUser(words.scope, { code: 'heavy_scope_changed' });
    return accountAccessToken;
  };
  const request: HeavyAccess['request'] = async (path, { method = 'GET', input, headers, signal, timeoutMs } = {}) => {
    const question = {
      method,
      signal,
      headers: { 'X-Orvo-Device-ID': selectedDeviceId, ...(method === 'POST' && { 'Content-Type': 'application/json' }), ...headers },
      body: input === undefined ? undefined : JSON.stringify(input),
    };
    const ask = () => calls.cloud.cloudTransportFetch(base + path, token(), question, timeoutMs);
    const { status, text } = await withoutEffectOffline(read().networkType === 'none', ask);
    token();
    if (isDone(status)) refusePage(text);
    return { status, fields: fieldsOf(parseJson(text)) };
  };
  return {
    owner,
    deviceId: selectedDeviceId,
    base,
    check: () => void token(),
    request,
    async fetchApi(path, options) {
      const { status, fields } = await request(path, options);
      if (isDone(status)) return fields;
      throw refused(status === 409 ? words.spaceOrEnded : status === 403 ? words.revoked : words.requestError(status), status);
    },
  };
}
