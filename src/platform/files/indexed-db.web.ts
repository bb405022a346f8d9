// The file tree of the browser: in memory, and behind it in a database. One transaction saves all that has changed since the
// last one, so the disk always holds the tree as it was at some moment.
import { createSerialQueue } from '../../../lib/serial-queue';
import { answered, committed, type Databases, openLater, piecesOf } from '../text-store/indexed-db.web';
import { createFileTree, directories, makeDirectories, PIECE_BYTES, type FileEntries, type FileEntry } from './file-tree';
import type { Files } from './port';

type SavedEntry = Omit<FileEntry, 'pieces'>;

interface BrowserFilesOptions {
  readonly databases: Databases;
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

export function createBrowserFiles({ databases, now, newId, estimateFreeBytes }: BrowserFilesOptions): Files {
  const open = openLater(databases, 'files', ['entries', 'pieces']);
  const entries: FileEntries = new Map();
  /** Which entry the disk has for a path. */
  const savedIds = new Map<string, string>();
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
    const left = new Set(paths.flatMap((path) => savedIds.get(path) ?? []));
    const kept = new Map<string, string>();
    try {
      for (const path of paths) {
        const entry = entries.get(path);
        if (entry === undefined) {
          savedEntries.delete(path);
          continue;
        }
        const { id, directory, size, modifiedAt } = entry;
        savedEntries.put({ id, directory, size, modifiedAt } satisfies SavedEntry, path);
        kept.set(path, id);
        left.delete(id);
        for (const index of pieces.get(entry) ?? []) {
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
    for (const path of paths) savedIds.delete(path);
    for (const [path, id] of kept) savedIds.set(path, id);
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

  const fill = async () => {
    const transaction = (await open()).transaction(['entries', 'pieces']);
    const savedEntries = transaction.objectStore('entries');
    const savedPieces = transaction.objectStore('pieces');
    const [paths, found] = await Promise.all([answered(savedEntries.getAllKeys()), answered<SavedEntry[]>(savedEntries.getAll())]);
    await Promise.all(
      found.map(async (entry, at) => {
        const path = paths[at] as string;
        savedIds.set(path, entry.id);
        const pieces = entry.size === 0 ? [] : await answered<Uint8Array<ArrayBuffer>[]>(savedPieces.getAll(piecesOf(entry.id)));
        entries.set(path, { ...entry, pieces });
      }),
    );
    makeDirectories(tree);
    freeBytes = await estimateFreeBytes();
  };
  let filled: Promise<void> | undefined;

  return {
    ...directories,
    ...tree,
    ready: () => (filled ??= fill()),
    async flushed() {
      await queue.idle();
      if (changedPaths.size > 0) await save();
    },
    freeBytes: () => freeBytes,
  };
}
