// A tree of files in memory, for the browser and for tests. Contents lie in pieces, so that a large file grows and is saved
// without being copied whole; an entry keeps its id when it is renamed.
import { codedError } from '../../../lib/coded-error';
import { md5Hex } from './md5';
import type { Files } from './port';

export const PIECE_BYTES = 1_048_576;

export interface FileEntry {
  readonly id: string;
  readonly directory: boolean;
  size: number;
  modifiedAt: number;
  /** Each full but the last, which may have room to grow. */
  readonly pieces: Uint8Array<ArrayBuffer>[];
}

export type FileEntries = Map<string, FileEntry>;

interface FileTreeOptions {
  /** By path, without a "/" at the end. */
  readonly entries: FileEntries;
  readonly now: () => number;
  readonly newId: () => string;
  /** Hears of each change after it: the path, and which pieces of its entry are new; without them only the path has changed. */
  readonly changed?: (path: string, pieces: readonly number[]) => void;
}

type FileTree = Pick<
  Files,
  'info' | 'list' | 'makeDirectory' | 'readText' | 'writeText' | 'readBytes' | 'writeBytes' | 'md5' | 'move' | 'delete'
>;

export function pathOf(uri: string): string {
  if (!uri.startsWith('file:///')) throw codedError('file_address_invalid');
  return new URL(uri).pathname.replace(/\/$/, '');
}

export function createFileTree({ entries, now, newId, changed = () => undefined }: FileTreeOptions): FileTree {
  const requireDirectoryAbove = (path: string) => {
    const above = path.slice(0, path.lastIndexOf('/'));
    if (above !== '' && entries.get(above)?.directory !== true) throw codedError('file_directory_missing');
  };

  const add = (path: string, directory: boolean): FileEntry => {
    requireDirectoryAbove(path);
    const entry = { id: newId(), directory, size: 0, modifiedAt: now(), pieces: [] };
    entries.set(path, entry);
    return entry;
  };

  const fileAt = (path: string): FileEntry => {
    const entry = entries.get(path);
    if (entry === undefined) throw codedError('file_missing');
    if (entry.directory) throw codedError('file_is_directory');
    return entry;
  };

  const below = (path: string) => Array.from(entries.keys()).filter((other) => other.startsWith(`${path}/`));

  /** Puts bytes at a position up to the file's end, and answers which pieces they touched. */
  const put = (entry: FileEntry, offset: number, bytes: Uint8Array): number[] => {
    const touched: number[] = [];
    for (let done = 0; done < bytes.length;) {
      const at = offset + done;
      const index = Math.floor(at / PIECE_BYTES);
      const start = at % PIECE_BYTES;
      const part = bytes.subarray(done, done + PIECE_BYTES - start);
      let piece = entry.pieces[index] ?? new Uint8Array(part.length);
      if (piece.length < start + part.length) {
        const grown = new Uint8Array(Math.min(PIECE_BYTES, Math.max(start + part.length, piece.length * 2)));
        grown.set(piece);
        piece = grown;
      }
      piece.set(part, start);
      entry.pieces[index] = piece;
      touched.push(index);
      done += part.length;
    }
    entry.size = Math.max(entry.size, offset + bytes.length);
    entry.modifiedAt = now();
    return touched;
  };

  const contents = ({ size, pieces }: FileEntry) => pieces.map((piece, index) => piece.subarray(0, size - index * PIECE_BYTES));

  return {
    info(uri) {
      const entry = entries.get(pathOf(uri));
      if (entry === undefined) return null;
      const { size, modifiedAt, directory } = entry;
      return { size, modifiedAt: directory ? 0 : modifiedAt, directory };
    },
    list(directory) {
      const path = pathOf(directory);
      if (entries.get(path)?.directory !== true) throw codedError('file_directory_missing');
      return below(path)
        .map((other) => other.slice(path.length + 1))
        .filter((name) => !name.includes('/'))
        .sort();
    },
    makeDirectory(uri) {
      const path = pathOf(uri);
      for (let end = path.indexOf('/', 1); ; end = path.indexOf('/', end + 1)) {
        const part = end < 0 ? path : path.slice(0, end);
        const entry = entries.get(part);
        if (entry === undefined) {
          add(part, true);
          changed(part, []);
        } else if (!entry.directory) throw codedError('file_exists');
        if (end < 0) return;
      }
    },
    readText(uri) {
      const decoder = new TextDecoder('utf-8', { ignoreBOM: true });
      const parts = contents(fileAt(pathOf(uri))).map((piece) => decoder.decode(piece, { stream: true }));
      return parts.join('') + decoder.decode();
    },
    writeText(uri, text) {
      const path = pathOf(uri);
      if (entries.get(path)?.directory === true) throw codedError('file_is_directory');
      changed(path, put(add(path, false), 0, new TextEncoder().encode(text)));
    },
    readBytes(uri, offset, length) {
      const entry = fileAt(pathOf(uri));
      const result = new Uint8Array(Math.max(0, Math.min(length, entry.size - offset)));
      for (let done = 0; done < result.length;) {
        const start = (offset + done) % PIECE_BYTES;
        const piece = entry.pieces[Math.floor((offset + done) / PIECE_BYTES)];
        const part = piece?.subarray(start, start + result.length - done) ?? result.subarray(0, 0);
        result.set(part, done);
        done += part.length;
      }
      return result;
    },
    writeBytes(uri, offset, bytes) {
      const path = pathOf(uri);
      const entry = entries.has(path) ? fileAt(path) : add(path, false);
      if (offset > entry.size) throw codedError('file_offset_invalid');
      changed(path, put(entry, offset, bytes));
    },
    md5: (uri) => md5Hex(contents(fileAt(pathOf(uri)))),
    move(from, to) {
      const source = pathOf(from);
      const target = pathOf(to);
      const entry = entries.get(source);
      if (entry === undefined) throw codedError('file_missing');
      if (source === target) return;
      requireDirectoryAbove(target);
      const known = entries.get(target);
      if (known !== undefined && (known.directory || entry.directory)) throw codedError('file_exists');
      if (target.startsWith(`${source}/`)) throw codedError('file_address_invalid');
      for (const path of [source, ...below(source)]) {
        const moved = entries.get(path);
        if (moved === undefined) continue;
        entries.delete(path);
        entries.set(target + path.slice(source.length), moved);
        changed(path, []);
        changed(target + path.slice(source.length), []);
      }
    },
    delete(uri) {
      const path = pathOf(uri);
      if (!entries.has(path)) throw codedError('file_missing');
      for (const gone of [path, ...below(path)]) {
        entries.delete(gone);
        changed(gone, []);
      }
    },
  };
}

/** The two directories of a phone that has only them. */
export const directories = { documentDirectory: 'file:///documents/', cacheDirectory: 'file:///cache/' };

export function makeDirectories(tree: FileTree): void {
  for (const uri of Object.values(directories)) if (tree.info(uri) === null) tree.makeDirectory(uri);
}
