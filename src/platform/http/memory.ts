import { createHttp } from './create-http';
import type { Http, HttpRequest } from './port';

export interface MemoryReply {
  readonly status?: number;
  readonly headers?: Readonly<Record<string, string>>;
  /** Pieces arrive one by one, as fast as they come; one that fails breaks the line. */
  readonly body?: string | Uint8Array | AsyncIterable<string | Uint8Array>;
}

async function* whole(body: string | Uint8Array) {
  yield await Promise.resolve(body);
}

/** Requests answered by a function. What it throws is a failure of the network. */
export function createMemoryHttp(answer: (request: HttpRequest) => MemoryReply | Promise<MemoryReply>): Http {
  return {
    async request(request) {
      const http = createHttp({
        async fetch() {
          const { status = 200, headers = {}, body = '' } = await answer(request);
          const pieces = (typeof body === 'string' || body instanceof Uint8Array ? whole(body) : body)[Symbol.asyncIterator]();
          return {
            status,
            statusText: '',
            headers: new Map(Object.entries(headers)),
            body: {
              getReader: () => ({
                async read() {
                  const { done = false, value } = await pieces.next();
                  return done ? { done } : { done, value: typeof value === 'string' ? new TextEncoder().encode(value) : value };
                },
                async cancel() {
                  await pieces.return?.();
                },
              }),
            },
          };
        },
      });
      return http.request(request);
    },
  };
}
