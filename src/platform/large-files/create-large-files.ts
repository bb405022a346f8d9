// Large files in a file system that keeps them out of the script's memory by itself: the phone's, and that of tests.
import { codedError } from '../../../lib/coded-error';
import type { Files } from '../files/port';
import type { LargeFiles } from './port';

interface FileWork {
  copy(source: string, uri: string): Promise<void>;
  hashFile(uri: string): Promise<string>;
}

export function createLargeFiles(files: Files, { copy, hashFile }: FileWork): LargeFiles {
  /** A failure of the file system comes as that of a promise. */
  const later = async <T>(work: () => T): Promise<T> => {
    await files.ready();
    return work();
  };
  const sizeOf = (uri: string) => {
    const info = files.info(uri);
    return info === null || info.directory ? null : info.size;
  };
  const makeRoom = (uri: string) => {
    files.makeDirectory(uri.slice(0, uri.lastIndexOf('/')));
  };
  return {
    directory: files.documentDirectory,
    size: (uri) => later(() => sizeOf(uri)),
    read: (uri, offset, length) => later(() => files.readBytes(uri, offset, length)),
    write: (uri, offset, bytes) =>
      later(() => {
        makeRoom(uri);
        files.writeBytes(uri, offset, bytes);
      }),
    async copy(source, uri) {
      await later(() => {
        makeRoom(uri);
      });
      try {
        await copy(source, uri);
      } catch (error) {
        const isFull = files.freeBytes() === 0;
        // What a full phone has of it takes room, too.
        if (files.info(uri) !== null) files.delete(uri);
        throw isFull ? codedError('storage_quota', { cause: error }) : error;
      }
      await files.flushed();
      const size = sizeOf(uri);
      if (size === null) throw codedError('file_missing');
      return { size, sha256: await hashFile(uri) };
    },
    move: (from, to) =>
      later(() => {
        makeRoom(to);
        files.move(from, to);
      }),
    async delete(uri) {
      await later(() => {
        if (files.info(uri) !== null) files.delete(uri);
      });
      await files.flushed();
    },
    hashFile,
    availableBytes: () => later(() => files.freeBytes()),
    address: (uri) => Promise.resolve(uri),
  };
}
