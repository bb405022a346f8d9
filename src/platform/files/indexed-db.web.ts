// The file tree of the browser: in memory, and behind it in a database. One transaction saves all that has changed since the
// last one, so the disk always holds the tree as it was at some moment. The app's other pages are told of it, and follow.
import { listOf, parseJson } from '../../../lib/json';
import { createSerialQueue } from '../../../lib/serial-queue';
import type { OtherPages } from '../other-pages/port';
import { answered, committed, type Databases, openLater, piecesOf } from '../text-store/indexed-db.web';
import { createFileTree, directories, makeDirectories, pathOf, PIECE_BYTES, type FileEntries, type FileEntry } from './file-tree';
import type { Files } from './port';

type SavedEntry = Omit<FileEntry, 'pieces'>;

interface BrowserFilesOptions {
  readonly databases: Databases;
  readonly pages?: OtherPages;
  readonly now: () => number;
  readonly newId: () => string;
  readonly estimateFreeBytes: () => Promise<number>;
}

/** Leaves nothing of a transaction that failed half-way. */
function abandon(transaction: IDBTransaction): void {
  try {
    transaction.abort();
  } catch {
    // It has ended by itself.
  }
}

export function createBrowserFiles({ databases, pages, now, newId, estimateFreeBytes }: BrowserFilesOptions): Files {
  const open = openLater(databases, 'files', ['entries', 'pieces']);
  const entries: FileEntries = new Map();
  const changedPaths = new Set<string>();
  const changedPieces = new Map<FileEntry, Set<number>>();
  const queue = createSerialQueue();
  let waiting: Promise<void> | undefined;
  let freeBytes = 0;

  const note = (path: string, pieces: Iterable<number>) => {
    changedPaths.add(path);
    const entry = entries.get(path);
    if (entry === undefined) return;
    const known = changedPieces.get(entry) ?? new Set();
    for (const piece of pieces) known.add(piece);
    changedPieces.set(entry, known);
  };

  const write = async () => {
    waiting = undefined;
    const transaction = (await open()).transaction(['entries', 'pieces'], 'readwrite', { durability: 'strict' });
    const savedEntries = transaction.objectStore('entries');
    const savedPieces = transaction.objectStore('pieces');
    const paths = Array.from(changedPaths);
    const pieces = new Map(changedPieces);
    changedPaths.clear();
    changedPieces.clear();
    try {
      // Another page may have put other files there, or taken these away.
      const found = await Promise.all(paths.map((path) => answered<SavedEntry | undefined>(savedEntries.get(path))));
      const saved = new Set(found.flatMap((entry) => entry?.id ?? []));
      const left = new Set(saved);
      for (const path of paths) {
        const entry = entries.get(path);
        if (entry === undefined) {
          savedEntries.delete(path);
          continue;
        }
        const { id, directory, size, modifiedAt } = entry;
        savedEntries.put({ id, directory, size, modifiedAt } satisfies SavedEntry, path);
        left.delete(id);
        for (const index of saved.has(id) ? (pieces.get(entry) ?? []) : entry.pieces.keys()) {
          savedPieces.put(entry.pieces[index]?.slice(0, size - index * PIECE_BYTES), [id, index]);
        }
      }
      for (const id of left) savedPieces.delete(piecesOf(id));
      await committed(transaction);
    } catch (error) {
      abandon(transaction);
      for (const path of paths) changedPaths.add(path);
      for (const [entry, indexes] of pieces) changedPieces.set(entry, new Set([...indexes, ...(changedPieces.get(entry) ?? [])]));
      throw error;
    }
    pages?.tell(JSON.stringify(paths));
    freeBytes = await estimateFreeBytes();
  };
  const save = () => (waiting ??= queue.run(write));

  const tree = createFileTree({
    entries,
    now,
    newId,
    changed(path, pieces) {
      note(path, pieces);
      // What could not be saved is tried again with the next change, and by `flushed`, which reports it.
      save().catch(() => undefined);
    },
  });

  const adopt = async (path: string, entry: SavedEntry, savedPieces: IDBObjectStore) => {
    const pieces = entry.size === 0 ? [] : await answered<Uint8Array<ArrayBuffer>[]>(savedPieces.getAll(piecesOf(entry.id)));
    // What has changed here meanwhile is the newer.
    if (!changedPaths.has(path)) entries.set(path, { ...entry, pieces });
  };
  const fill = async () => {
    const transaction = (await open()).transaction(['entries', 'pieces']);
    const savedEntries = transaction.objectStore('entries');
    const savedPieces = transaction.objectStore('pieces');
    const [paths, found] = await Promise.all([answered(savedEntries.getAllKeys()), answered<SavedEntry[]>(savedEntries.getAll())]);
    await Promise.all(found.map((entry, at) => adopt(paths[at] as string, entry, savedPieces)));
    makeDirectories(tree);
    freeBytes = await estimateFreeBytes();
  };
  /** Another page has saved these. */
  const follow = async (paths: readonly string[]) => {
    const transaction = (await open()).transaction(['entries', 'pieces']);
    const savedEntries = transaction.objectStore('entries');
    const savedPieces = transaction.objectStore('pieces');
    const read = async (path: string) => {
      const entry = await answered<SavedEntry | undefined>(savedEntries.get(path));
      if (entry !== undefined) return adopt(path, entry, savedPieces);
      if (!changedPaths.has(path)) entries.delete(path);
    };
    await Promise.all(paths.map(read));
  };
  let filled: Promise<void> | undefined;
  pages?.subscribe((word) => {
    const paths = listOf(parseJson(word)).map(String);
    // Nobody has asked for a file yet: then all of them are still to be read.
    void filled?.then(() => queue.run(() => follow(paths))).catch(() => undefined);
  });

  return {
    ...directories,
    ...tree,
    ready: () => (filled ??= fill()),
    async flushed() {
      await queue.idle();
      if (changedPaths.size > 0) await save();
    },
    follow: (uri) => queue.run(() => follow([pathOf(uri)])),
    freeBytes: () => freeBytes,
  };
}
