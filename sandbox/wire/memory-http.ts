// The sandbox's services without sockets: an HTTP client over peers, for whole-core runs on a clock of their own.
import { abortReason } from '../../lib/coded-error';
import { joinBytes } from '../../lib/join-bytes';
import type { Http } from '../../src/platform/http/port';
import type { Peer, PeerReply } from './peer';

/** Asks the peer that lives at a URL's origin; where nobody lives the request fails as an unreachable host does. */
export function createMemoryHttp(peerAt: (origin: string) => Peer | undefined): Http {
  return {
    async request({ url, method, headers = {}, body = '', signal, refuseRedirects = false }) {
      const target = new URL(url);
      const asker = new AbortController();
      const stopped = whenAborted(signal, asker);
      const orStopped = async <T>(work: Promise<T>): Promise<T> => {
        try {
          return await Promise.race([work, stopped]);
        } catch (error) {
          if (signal?.aborted === true) throw abortReason(signal);
          throw new TypeError('network request failed', { cause: error });
        }
      };
      const reply = await orStopped(
        ask(peerAt(target.origin), {
          method,
          url: target,
          headers: Object.fromEntries(Object.entries(headers).map(([name, value]) => [name.toLowerCase(), value])),
          body: typeof body === 'string' ? new TextEncoder().encode(body) : body,
          signal: asker.signal,
        }),
      );
      if (refuseRedirects && reply.status >= 300 && reply.status < 400) throw new TypeError('redirect refused');

      /** As on a real line, what the peer says arrives whether somebody reads it or not. */
      async function* pieces(): AsyncGenerator<Uint8Array> {
        const { body = '' } = reply;
        const line = { arrived: [] as Uint8Array[], isOver: false, news: () => undefined as void };
        const listen = async () => {
          try {
            for await (const piece of typeof body === 'string' || body instanceof Uint8Array ? [body] : body) {
              line.arrived.push(typeof piece === 'string' ? new TextEncoder().encode(piece) : piece);
              line.news();
            }
          } finally {
            line.isOver = true;
            line.news();
          }
        };
        const heard = listen();
        heard.catch(() => undefined);
        try {
          while (!line.isOver || line.arrived.length > 0) {
            if (line.arrived.length > 0) yield joinBytes(line.arrived.splice(0));
            else
              await orStopped(
                new Promise<void>((resolve) => {
                  line.news = resolve;
                }),
              );
          }
          await orStopped(heard);
        } finally {
          asker.abort();
        }
      }
      const bytes = async () => {
        const parts: Uint8Array[] = [];
        for await (const piece of pieces()) parts.push(piece);
        return joinBytes(parts);
      };
      return {
        status: reply.status,
        statusText: '',
        headers: reply.headers ?? {},
        pieces,
        bytes,
        text: async () => new TextDecoder().decode(await bytes()),
      };
    },
  };
}

async function ask(peer: Peer | undefined, request: Parameters<Peer>[0]): Promise<PeerReply> {
  if (peer === undefined) throw new Error(`nobody answers at ${request.url.origin}`);
  return peer(request);
}

function whenAborted(signal: AbortSignal | undefined, asker: AbortController): Promise<never> {
  const stopped = new Promise<never>((_, reject) => {
    const leave = () => {
      asker.abort();
      reject(new Error('aborted'));
    };
    if (signal?.aborted === true) leave();
    else signal?.addEventListener('abort', leave, { once: true });
  });
  stopped.catch(() => undefined);
  return stopped;
}
