import { createStorageProcess } from '../storage-faults';
import { createFileTree, directories, makeDirectories, type FileEntries } from './file-tree';
import type { Files } from './port';

interface MemoryFilesOptions {
  readonly now?: () => number;
  readonly freeBytes?: () => number;
}

/** Keeps its files in the given map, which a later process may take over. */
export function createMemoryFiles(
  entries: FileEntries = new Map(),
  process = createStorageProcess(),
  { now = () => 0, freeBytes = () => 2 ** 36 }: MemoryFilesOptions = {},
): Files {
  let lastId = entries.size;
  const tree = createFileTree({ entries, now, newId: () => `${++lastId}` });
  makeDirectories(tree);
  const read = <T>(uri: string, run: () => T) => process.callNow('read', uri, run);
  const change = (uri: string, run: () => void, half?: () => void) => {
    process.callNow('change', uri, run, half);
  };
  return {
    ...directories,
    ready: () => Promise.resolve(),
    flushed: () => Promise.resolve(),
    follow: () => Promise.resolve(),
    freeBytes,
    info: (uri) => read(uri, () => tree.info(uri)),
    list: (uri) => read(uri, () => tree.list(uri)),
    readText: (uri) => read(uri, () => tree.readText(uri)),
    readBytes: (uri, offset, length) => read(uri, () => tree.readBytes(uri, offset, length)),
    md5: (uri) => read(uri, () => tree.md5(uri)),
    makeDirectory(uri) {
      change(uri, () => {
        tree.makeDirectory(uri);
      });
    },
    writeText(uri, text) {
      change(
        uri,
        () => {
          tree.writeText(uri, text);
        },
        () => {
          tree.writeText(uri, text.slice(0, text.length / 2));
        },
      );
    },
    writeBytes(uri, offset, bytes) {
      change(
        uri,
        () => {
          tree.writeBytes(uri, offset, bytes);
        },
        () => {
          tree.writeBytes(uri, offset, bytes.subarray(0, bytes.length / 2));
        },
      );
    },
    move(from, to) {
      change(from, () => {
        tree.move(from, to);
      });
    },
    delete(uri) {
      change(uri, () => {
        tree.delete(uri);
      });
    },
  };
}
