// The lines that are open at this moment, so that all of them can break at once.
import { codedError } from '../../lib/coded-error';
import type { Peer } from './peer';

export interface Lines {
  break(): void;
  /** The peer at the end of such a line: when it breaks, an answer that is still on its way fails. */
  along(peer: Peer): Peer;
}

/** What the asker meets when there is no answer: for it this is a failure of the network. */
export const lineLost = () => codedError('line_lost');

export function createLines(): Lines {
  const open = new Set<() => void>();
  return {
    break() {
      for (const cut of open) cut();
    },
    along: (peer) => async (request) => {
      const line = new AbortController();
      const hangUp = () => {
        line.abort();
      };
      request.signal.addEventListener('abort', hangUp, { once: true });
      let cut = hangUp;
      const broke = new Promise<never>((_, reject) => {
        cut = () => {
          reject(lineLost());
          hangUp();
        };
      });
      broke.catch(() => undefined);
      open.add(cut);

      async function* until(body: AsyncIterable<string | Uint8Array>): AsyncGenerator<string | Uint8Array> {
        const pieces = body[Symbol.asyncIterator]();
        try {
          for (;;) {
            const next = await Promise.race([pieces.next(), broke]);
            if (next.done === true) return;
            yield next.value;
          }
        } finally {
          open.delete(cut);
          void pieces.return?.();
        }
      }
      try {
        const reply = await Promise.race([peer({ ...request, signal: line.signal }), broke]);
        const { body = '' } = reply;
        if (typeof body !== 'string' && !(body instanceof Uint8Array)) return { ...reply, body: until(body) };
        open.delete(cut);
        return reply;
      } catch (error) {
        open.delete(cut);
        throw error;
      }
    },
  };
}
