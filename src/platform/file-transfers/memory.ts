import type { Http } from '../http/port';
import type { LargeFiles } from '../large-files/port';
import { fetchRange } from './fetch-range';
import type { FileTransfers } from './port';

export const createMemoryTransfers = (http: Http, files: LargeFiles): FileTransfers => ({
  fetch: fetchRange(http, files),
  async cut({ uri, offset, length }) {
    const body = await files.read(uri, offset, length);
    return {
      async send(url, { method = 'POST', headers, signal, onSent }) {
        const reply = await http.request({ url, method, headers, body, ...(signal === undefined ? {} : { signal }) });
        onSent?.(length);
        return { status: reply.status, text: await reply.text() };
      },
      discard: () => Promise.resolve(),
    };
  },
});
