import { codedError } from '../../../lib/coded-error';
import type { Http } from '../http/port';
import type { LargeFiles } from '../large-files/port';
import type { FileTransfers } from './port';
import { readRange } from './read-range';

/** For where the script has to hold the part anyway. */
export const fetchRange =
  (http: Http, files: Pick<LargeFiles, 'write'>): FileTransfers['fetch'] =>
  async (url, part, signal) => {
    const range = `bytes=${part.offset}-${part.offset + part.length - 1}`;
    const reply = await http.request({ url, method: 'GET', headers: { Range: range }, ...(signal === undefined ? {} : { signal }) });
    // Before its body: what was not asked for may be of any size.
    const answered = readRange(reply, part);
    const bytes = await reply.bytes();
    if (bytes.length !== answered.written) throw codedError('asset_truncated');
    await files.write(part.uri, part.offset, bytes);
    return answered;
  };
