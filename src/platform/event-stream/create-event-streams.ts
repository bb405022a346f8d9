import type { Http } from '../http/port';
import type { EventStreams } from './port';

async function* decode(pieces: AsyncIterable<Uint8Array>): AsyncGenerator<string, void, undefined> {
  const decoder = new TextDecoder();
  for await (const piece of pieces) {
    const text = decoder.decode(piece, { stream: true });
    if (text !== '') yield text;
  }
  const rest = decoder.decode();
  if (rest !== '') yield rest;
}

/** Event streams over the given HTTP; `headers` go with every one of them. */
export function createEventStreams(http: Http, headers: Readonly<Record<string, string>> = {}): EventStreams {
  return {
    async open({ url, headers: own = {}, signal }) {
      const reply = await http.request({ url, method: 'GET', headers: { ...headers, ...own }, signal });
      return { reply, text: decode(reply.pieces()) };
    },
  };
}
