import { codedError } from '../../../lib/coded-error';
import type { Digest } from '../digest/port';
import type { Files } from '../files/port';
import type { NativeAssets } from './port';

const PIECE_BYTES = 1_048_576;

/** The same work done by the script, over files that lie in its memory. `load` reads what is no file of the app: a picked one. */
export function createScriptAssets(files: Files, digest: Digest, load: (address: string) => Promise<Uint8Array>): NativeAssets {
  const read = (uri: string) => {
    const info = files.info(uri);
    if (info === null || info.directory) throw codedError('file_missing');
    return files.readBytes(uri, 0, info.size);
  };
  return {
    hashFile: async (uri) => digest.bytes(read(uri)),
    async copyDurable(source, destination) {
      const bytes = source.startsWith('file:') ? read(source) : await load(source);
      files.writeText(destination, '');
      for (let at = 0; at < bytes.length; at += PIECE_BYTES) files.writeBytes(destination, at, bytes.subarray(at, at + PIECE_BYTES));
      await files.flushed();
      return { size: bytes.length, sha256: await digest.bytes(bytes) };
    },
  };
}
