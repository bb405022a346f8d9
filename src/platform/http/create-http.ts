// HTTP over the platform's `fetch`, with the promises of the port where the platform breaks them: the phone answers a body
// that was cut off as if it were whole, names its failures as it likes, and lets an aborted read wait.
import { abortReason } from '../../../lib/coded-error';
import { joinBytes } from '../../../lib/join-bytes';
import type { Http, HttpReply, HttpRequest } from './port';

/** The part of `fetch` that is used here; each platform's own has more. */
export type Fetch = (url: string, request: FetchRequest) => Promise<FetchReply>;

interface FetchRequest {
  readonly method: string;
  readonly headers: Record<string, string>;
  readonly body?: string | Uint8Array<ArrayBuffer>;
  readonly signal?: AbortSignal;
  readonly redirect: 'error' | 'follow';
  readonly credentials: 'omit';
  readonly cache: 'no-store';
}

interface FetchReply {
  readonly status: number;
  readonly statusText: string;
  readonly headers: { forEach(see: (value: string, name: string) => void): void };
  readonly body: { getReader(): BodyReader } | null;
}

interface BodyReader {
  read(): Promise<{ readonly done: boolean; readonly value?: Uint8Array | undefined }>;
  cancel(): Promise<void>;
}

interface HttpOptions {
  readonly fetch: Fetch;
  /** Sent with every request unless it names them itself. */
  readonly headers?: Readonly<Record<string, string>>;
  /**
   * Compares a body's length with what was announced. The phone needs it. In a browser it would mislead, since the length of a
   * compressed body stands there without its encoding.
   */
  readonly checkLength?: boolean;
  /** Each read answers one piece, however many have come. Browsers mostly answer all of them at once. */
  readonly isPiecemeal?: boolean;
}

/** A browser is asked every so many reads whether more has come: asking wakes the page once more. */
const LOOK_AGAIN = 8;

/** For waits that follow each other: an open line waits for thousands of pieces, and listens to its signal once. */
function unlessAborted(signal: AbortSignal | undefined) {
  let leave = () => undefined as void;
  const abort = () => {
    leave();
  };
  signal?.addEventListener('abort', abort, { once: true });
  return {
    /** The result of `work`; the signal's reason once it aborts; a `TypeError` for any other failure. */
    take: <T>(work: Promise<T>): Promise<T> =>
      new Promise((resolve, reject) => {
        leave = () => {
          reject(abortReason(signal));
        };
        // It may have come between two waits.
        if (signal?.aborted === true) leave();
        work.then(resolve, (error: unknown) => {
          if (signal?.aborted === true) leave();
          else reject(error instanceof TypeError ? error : new TypeError('network_failed', { cause: error }));
        });
      }),
    end() {
      signal?.removeEventListener('abort', abort);
    },
  };
}

const later = Promise.resolve('later');

/** Whether a read has its answer already. A failure waits until everything before it is handed on. */
const isThere = (read: Promise<object>): Promise<boolean> =>
  Promise.race([read, later]).then(
    (first) => first !== 'later',
    () => false,
  );

export function createHttp({ fetch, headers: always = {}, ...options }: HttpOptions): Http {
  return {
    async request(request) {
      const { url, method, headers = {}, body, signal, refuseRedirects = false } = request;
      if (signal?.aborted === true) throw abortReason(signal);
      const { take, end } = unlessAborted(signal);
      try {
        const reply = await take(
          fetch(url, {
            method,
            headers: { ...always, ...headers },
            ...(body === undefined ? {} : { body: body as string | Uint8Array<ArrayBuffer> }),
            ...(signal === undefined ? {} : { signal }),
            redirect: refuseRedirects ? 'error' : 'follow',
            credentials: 'omit',
            cache: 'no-store',
          }),
        );
        return readReply(request, reply, options);
      } finally {
        end();
      }
    },
  };
}

function readReply(
  { method, signal }: HttpRequest,
  reply: FetchReply,
  { checkLength = false, isPiecemeal = false }: Pick<HttpOptions, 'checkLength' | 'isPiecemeal'>,
): HttpReply {
  const headers: Record<string, string> = {};
  reply.headers.forEach((value, name) => {
    headers[name.toLowerCase()] = value;
  });
  const announced = checkLength && method !== 'HEAD' && headers['content-encoding'] === undefined ? headers['content-length'] : undefined;
  const reader = reply.body?.getReader();
  const ask = (from: BodyReader) => {
    const read = from.read();
    read.catch(() => undefined);
    return read;
  };
  // Asked for at once: the phone forgets a failure that comes before the first read.
  let next = reader && ask(reader);

  async function* pieces(): AsyncGenerator<Uint8Array, void, undefined> {
    if (reader === undefined) return;
    let received = 0;
    let isWhole = false;
    let hasFoundMore = false;
    const { take, end } = unlessAborted(signal);
    try {
      for (let reads = 0; !isWhole; reads++) {
        const looksAgain = isPiecemeal || hasFoundMore || reads % LOOK_AGAIN === 0;
        const arrived: Uint8Array[] = [];
        do {
          const { done, value } = await take(next ?? ask(reader));
          isWhole = done;
          if (value !== undefined) arrived.push(value);
          next = looksAgain && !done ? ask(reader) : undefined;
        } while (next !== undefined && (await isThere(next)));
        hasFoundMore = arrived.length > 1;
        const piece = joinBytes(arrived);
        received += piece.length;
        if (piece.length > 0) yield piece;
      }
      if (announced !== undefined && received !== Number(announced)) throw new TypeError('network_body_cut_off');
    } finally {
      end();
      if (!isWhole) reader.cancel().catch(() => undefined);
    }
  }

  async function bytes(): Promise<Uint8Array> {
    const received: Uint8Array[] = [];
    for await (const piece of pieces()) received.push(piece);
    return joinBytes(received);
  }

  return {
    status: reply.status,
    statusText: reply.statusText,
    headers,
    pieces,
    bytes,
    async text() {
      return new TextDecoder().decode(await bytes());
    },
  };
}
