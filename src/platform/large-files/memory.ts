/*
 * Runs the shared large-file logic over the given files, with hashing and copying done in script.
 */
import type { Digest } from '../digest/port';
import type { Files } from '../files/port';
import { createLargeFiles } from './create-large-files';
import type { LargeFiles } from './port';

const PIECE_BYTES = 1_048_576;

export function createMemoryLargeFiles(files: Files, digest: Digest): LargeFiles {
  const hashFile = (uri: string) => digest.bytes(files.readBytes(uri, 0, files.info(uri)?.size ?? 0));
  return createLargeFiles(files, {
    hashFile,
    copy(source, uri) {
      const { size = 0 } = files.info(source) ?? {};
      files.writeText(uri, '');
      // The last piece may be shorter: 2,500,000 bytes go at 0, 1,048,576 and 2,097,152, the last
      // with 402,848.
      for (let at = 0; at < size; at += PIECE_BYTES) files.writeBytes(uri, at, files.readBytes(source, at, PIECE_BYTES));
      return Promise.resolve();
    },
  });
}
