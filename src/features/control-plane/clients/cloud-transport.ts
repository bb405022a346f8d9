// HTTP for everything that the app asks of its services: each exchange within a time limit, each reply read to its end.
import type { Clock } from '../../../../lib/clock';
import { joinBytes } from '../../../../lib/join-bytes';
import type { Optional } from '../../../../lib/json';
import { DEFAULT_REQUEST_TIMEOUT_MS, RequestBudget } from '../../../../lib/request-budget';
import type { Http, HttpReply, HttpRequest } from '../../../platform/http/port';
import type { TokenRefresh } from './token-refresh';

export interface ReadReply {
  readonly status: number;
  readonly statusText: string;
  /** Lower-case names. */
  readonly headers: Readonly<Record<string, string>>;
  readonly text: string;
}

type FetchOptions = Optional<
  Omit<HttpRequest, 'url'> & {
    /** How much of the reply has come so far; what it throws ends the exchange. */
    onArriving: (count: number) => void;
    /** Takes the place of the usual reading, which shows what is no text as a sign of its own. */
    decode: (body: Uint8Array) => string;
  }
>;

export interface CloudTransport {
  /** Answers whatever the status is; judging it is the caller's. */
  boundedFetch(url: string, options?: FetchOptions, timeoutMs?: number): Promise<ReadReply>;
  /** The same with the account's token, and once more with a fresh one when the first was refused. */
  cloudTransportFetch(url: string, token: string, options?: FetchOptions, timeoutMs?: number, parent?: RequestBudget): Promise<ReadReply>;
}

interface CloudTransportDeps {
  readonly http: Http;
  readonly clock: Clock;
  readonly refresh: TokenRefresh;
}

export function createCloudTransport({ http, clock, refresh }: CloudTransportDeps): CloudTransport {
  async function boundedFetch(url: string, options: FetchOptions = {}, timeoutMs = DEFAULT_REQUEST_TIMEOUT_MS): Promise<ReadReply> {
    const budget = new RequestBudget(clock, timeoutMs, [options.signal]);
    try {
      return await budget.run(async () => {
        const { method = 'GET', headers = {}, body, refuseRedirects = false } = options;
        const reply = await http.request({
          url,
          method: method.toUpperCase(),
          headers,
          refuseRedirects,
          signal: budget.signal,
          ...(body === undefined ? {} : { body }),
        });
        const { status, statusText } = reply;
        const text = await readCounted(reply, options.onArriving, options.decode);
        return { status, statusText, headers: reply.headers, text };
      });
    } finally {
      budget.dispose();
    }
  }

  return {
    boundedFetch,
    async cloudTransportFetch(url, token, options = {}, timeoutMs = DEFAULT_REQUEST_TIMEOUT_MS, parent) {
      const budget = parent?.child([options.signal], timeoutMs) ?? new RequestBudget(clock, timeoutMs, [options.signal]);
      const send = (bearer: string) => {
        const headers = { ...options.headers, Authorization: `Bearer ${bearer}` };
        return boundedFetch(url, { ...options, headers, signal: budget.signal }, budget.remaining());
      };
      try {
        return await budget.run(async () => {
          const used = refresh.newestOf(token);
          const reply = await send(used);
          if (reply.status !== 401) return reply;
          const fresh = await refresh.ensureFreshToken(used);
          budget.remaining();
          return fresh === null || fresh === used ? reply : send(fresh);
        });
      } finally {
        budget.dispose();
      }
    },
  };
}

const decodeLeniently = (body: Uint8Array) => new TextDecoder().decode(body);

/** Several times the longest answer. Whoever is met at the computer's address may have no end, and the phone has room for little. */
const MOST_BYTES = 64 * 1024 * 1024;

async function readCounted(reply: HttpReply, onArriving?: (count: number) => void, decode = decodeLeniently): Promise<string> {
  const received: Uint8Array[] = [];
  let count = 0;
  for await (const piece of reply.pieces()) {
    count += piece.length;
    onArriving?.(count);
    if (count > MOST_BYTES) throw new TypeError('network_body_too_long');
    received.push(piece);
  }
  return decode(joinBytes(received));
}
