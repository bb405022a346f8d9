// Sends one call to the account service: within five seconds or its own time, with a fresh token when the first was refused, and
// with every failure told as one of a few kinds.
import type { Clock } from '../../../../lib/clock';
import { abortError, tellUser } from '../../../../lib/coded-error';
import { parseJson, type Optional } from '../../../../lib/json';
import { DEFAULT_REQUEST_TIMEOUT_MS, RequestBudget } from '../../../../lib/request-budget';
import { utf8ByteLength } from '../../../../lib/utf8';
import { FriendCommandError } from '../../../../shared/friends/friend-command-error';
import { normalizeBaseUrl } from '../core/base-url';
import type { CloudTransport, ReadReply } from './cloud-transport';
import type { ReadEpoch } from './engine-requests';
import { accountRefusal, readAccountReply } from './model/account-replies';
import type { RequestMetering } from './request-metering';
import type { TokenRefresh } from './token-refresh';

interface AccountRequestsDeps {
  readonly clock: Clock;
  readonly cloud: Pick<CloudTransport, 'boundedFetch'>;
  readonly refresh: Pick<TokenRefresh, 'ensureFreshToken'>;
  readonly currentReadEpoch: () => ReadEpoch;
  readonly metering: AccountMetering;
}

export interface AccountMetering extends Pick<RequestMetering, 'recordTraffic'> {
  /** The category of a path of the account service. */
  classifyAccountPath(path: string): string;
}

export type AccountRequestOptions = Optional<{
  method: string;
  body: string;
  /** Of the signed-in user. Without one nothing is refreshed. */
  token: string;
  headers: Readonly<Record<string, string>>;
  signal: AbortSignal;
  /** The call stays within it. */
  budget: RequestBudget;
  timeoutMs: number;
  refuseRedirects: boolean;
  /** Bytes; a reply that grows beyond them is given up. */
  largestReply: number;
  /** Takes the place of the usual reading: it gets every reply as it came, whatever its status is. */
  judge: (reply: ReadReply) => unknown;
}>;

/** Answers the reply's JSON, nothing for an empty reply, or what the call's own judge says. */
export type AccountRequest = (accountBaseUrl: string, path: string, options?: AccountRequestOptions) => Promise<unknown>;

const unreachable = (cause: unknown) => tellUser('无法连接账号服务，请检查网络后重试。', { code: 'account_transport_unavailable', cause });

const invalidResponse = () => new FriendCommandError('invalid_response', 502);

const LARGEST_FRIENDS_REPLY = 262_144;
const isBoundedFriendPath = (path: string) => /^\/api\/v1\/user\/(friends|search)/.test(path);

/** What others have written reaches the phone whole, or not at all. */
function decodeStrictly(body: Uint8Array): string {
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(body);
  } catch {
    throw invalidResponse();
  }
}

export function createAccountRequests({ clock, cloud, refresh, currentReadEpoch, metering }: AccountRequestsDeps): AccountRequest {
  return async (accountBaseUrl, path, options = {}) => {
    const { method = 'GET', body, token, headers, signal, budget: parent, refuseRedirects, judge } = options;
    const { timeoutMs = DEFAULT_REQUEST_TIMEOUT_MS } = options;
    const isHeldToJson = judge === undefined && isBoundedFriendPath(path);
    const { largestReply = isHeldToJson ? LARGEST_FRIENDS_REPLY : Infinity } = options;
    const onArriving = (count: number) => {
      if (count > largestReply) throw new FriendCommandError('response_too_large', 502);
    };
    const epoch = method === 'GET' ? currentReadEpoch() : undefined;
    const checkEpoch = () => {
      if (epoch !== undefined && currentReadEpoch().id !== epoch.id) throw abortError('stale_read_cancelled');
    };
    const owners = [signal, epoch?.signal];
    const budget = parent?.child(owners, timeoutMs) ?? new RequestBudget(clock, timeoutMs, owners);
    const category = metering.classifyAccountPath(path);

    const send = async (origin: string, bearer: string | undefined) => {
      if (body) metering.recordTraffic({ transport: 'cloud', dir: 'up', category, bytes: utf8ByteLength(body) });
      const sent = {
        ...(body ? { 'Content-Type': 'application/json' } : {}),
        ...headers,
        ...(bearer ? { Authorization: `Bearer ${bearer}` } : {}),
      };
      try {
        const request = {
          method,
          headers: sent,
          body,
          refuseRedirects,
          onArriving,
          decode: isHeldToJson ? decodeStrictly : undefined,
          signal: budget.signal,
        };
        return await cloud.boundedFetch(`${origin}${path}`, request, budget.remaining());
      } catch (error) {
        checkEpoch();
        throw error instanceof TypeError ? unreachable(error) : error;
      }
    };

    try {
      return await budget.run(async () => {
        const origin = normalizeBaseUrl(accountBaseUrl);
        if (origin === '') throw tellUser('当前安装包未配置账号服务地址，请检查打包环境配置');
        let reply = await send(origin, token);
        if (reply.status === 401 && token) {
          const fresh = await refresh.ensureFreshToken(token);
          budget.remaining();
          checkEpoch();
          if (fresh !== null && fresh !== token) reply = await send(origin, fresh);
        }
        checkEpoch();
        const { status, text } = reply;
        if (isHeldToJson && status !== 204 && parseJson(text) === undefined) throw invalidResponse();
        metering.recordTraffic({ transport: 'cloud', dir: 'down', category, bytes: utf8ByteLength(text) });
        if (judge !== undefined) return judge(reply);
        if (status >= 200 && status <= 299) return readAccountReply(text);
        throw accountRefusal({ status, text, retryAfter: reply.headers['retry-after'] }, path, origin, clock.wall());
      });
    } finally {
      budget.dispose();
    }
  };
}
