// What arrived where: scenarios assert on it ("a write appears once at most").
import type { Clock } from '../../lib/clock';
import { pathFits } from './path-fits';
import type { Peer, PeerReply } from './peer';

/** Who was asked, and for the engine by which way. What goes through the tunnel arrives twice: at the server, then at the engine. */
export type Door = 'account' | 'server' | 'market' | 'elsewhere' | 'tunnel' | 'lan' | 'channel';

interface LoggedRequest {
  readonly order: number;
  /** When it arrived, by the wall clock. */
  readonly at: number;
  readonly door: Door;
  /** The computer whose engine was asked. */
  readonly computer?: string;
  readonly method: string;
  /** With its query, as it was written. */
  readonly path: string;
  readonly headers: Readonly<Record<string, string>>;
  readonly body: string;
  /** Null until there is an answer, and for good when its work failed. */
  readonly status: number | null;
  readonly tookMs: number | null;
}

interface RequestSearch {
  readonly door?: Door;
  readonly computer?: string;
  readonly method?: string;
  /** A text that the path contains, or a pattern. */
  readonly path?: string | RegExp;
  /** A text that the body contains. */
  readonly body?: string;
}

export interface RequestLog {
  /** In the order of arrival; the oldest leave first when it is full. */
  find(search?: RequestSearch): readonly LoggedRequest[];
  clear(): void;
  /** How often each client request id has reached an engine, by whatever road. */
  perRequest(search?: RequestSearch): Readonly<Record<string, number>>;
  /** Hears of every answered request. */
  watch(listener: (request: LoggedRequest) => void): () => void;
  /** The same peer, with everything that reaches it written down. */
  keep(peer: Peer, place: { readonly door: Door; readonly computer?: string }): Peer;
}

const LONGEST_BODY = 65_536;
const MOST_ENTRIES = 20_000;

export function createRequestLog(clock: Clock): RequestLog {
  const entries: LoggedRequest[] = [];
  const listeners = new Set<(request: LoggedRequest) => void>();
  let order = 0;

  const find: RequestLog['find'] = ({ door, computer, method, path, body } = {}) =>
    entries.filter(
      (entry) =>
        (door === undefined || entry.door === door) &&
        (computer === undefined || entry.computer === computer) &&
        (method === undefined || entry.method === method) &&
        (path === undefined || pathFits(entry.path, path)) &&
        (body === undefined || entry.body.includes(body)),
    );

  return {
    find,
    perRequest(search) {
      const counts: Record<string, number> = {};
      for (const { computer, body } of find(search)) {
        const id = /"clientRequestId":"([^"]+)"/.exec(body)?.[1];
        if (computer !== undefined && id !== undefined) counts[id] = (counts[id] ?? 0) + 1;
      }
      return counts;
    },
    clear() {
      entries.length = 0;
    },
    watch(listener) {
      listeners.add(listener);
      return () => {
        listeners.delete(listener);
      };
    },
    keep: (peer, place) => async (request) => {
      const started = clock.monotonic();
      const entry = {
        order: order++,
        at: clock.wall(),
        ...place,
        method: request.method,
        path: request.url.pathname + request.url.search,
        headers: request.headers,
        body: new TextDecoder().decode(request.body.subarray(0, LONGEST_BODY)),
        status: null as number | null,
        tookMs: null as number | null,
      };
      if (entries.push(entry) > MOST_ENTRIES) entries.shift();
      const reply: PeerReply = await peer(request);
      entry.status = reply.status;
      entry.tookMs = clock.monotonic() - started;
      for (const listener of listeners) listener(entry);
      return reply;
    },
  };
}
