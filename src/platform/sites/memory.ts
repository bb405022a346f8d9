import { answerSite, piecesOf, type SiteRequest } from './answer';
import type { ReadSite, Sites } from './port';

interface MemorySites extends Sites {
  /** What a page gets that asks its site; null from a site that is closed. */
  fetch(address: string, request?: Partial<SiteRequest>): Promise<string | null>;
}

export function createMemorySites(): MemorySites {
  const open = new Map<string, ReadSite>();
  let count = 0;
  return {
    open(read) {
      const origin = `http://site${++count}.localhost:1`;
      open.set(origin, read);
      return Promise.resolve({ origin, media: origin, close: () => void open.delete(origin) });
    },
    prepare: () => undefined,
    async fetch(address, request) {
      const { origin, pathname, search } = new URL(address);
      const read = open.get(origin) ?? (() => Promise.resolve(null));
      const { status, body } = await answerSite(read, { method: 'GET', target: pathname + search, range: undefined, ...request });
      if (status !== 200 && status !== 206) return null;
      const decoder = new TextDecoder();
      let text = '';
      if (body !== undefined) for await (const piece of piecesOf(body)) text += decoder.decode(piece, { stream: true });
      return text;
    },
  };
}
