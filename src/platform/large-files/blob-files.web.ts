// Large files in the browser: the database keeps blobs on disk and answers references to them, so that a file is read only where
// and when somebody needs its bytes. A file that grows consists of several.
import { codedError } from '../../../lib/coded-error';
import { createSerialQueue } from '../../../lib/serial-queue';
import type { Digest } from '../digest/port';
import { answered, committed, type Databases, openLater, piecesOf } from '../text-store/indexed-db.web';
import type { LargeFiles } from './port';

/**
 * The record stored under a file's address; the bytes lie in the other store, under keys that
 * begin with this id.
 */
interface Entry {
  /** Of its pieces, so that a file is renamed without them. */
  readonly id: string;
  /**
   * Equals the sum of the pieces' lengths, so that asking for it, or checking an offset, touches
   * no blob.
   */
  readonly size: number;
}

interface BlobFilesOptions {
  readonly databases: Databases;
  readonly digest: Pick<Digest, 'bytes'>;
  readonly newId: () => string;
  readonly estimateFreeBytes: () => Promise<number>;
}

/** What the browser's own uploads take. */
interface BlobFiles extends LargeFiles {
  blob(uri: string): Promise<Blob>;
}

/**
 * Keeps two stores in step: entries maps an address to id and size, pieces holds blobs under [id,
 * offset]. Keys sort by offset, so reading a file's range in key order and joining the blobs gives
 * its content. All changes go through one transaction over both stores.
 */
export function createBlobFiles({ databases, digest, newId, estimateFreeBytes }: BlobFilesOptions): BlobFiles {
  const open = openLater(databases, 'large-files', ['entries', 'pieces']);
  const digests = createSerialQueue();
  const addresses = new Map<string, string>();

  // An object URL keeps showing the blob it was made from, and keeps it alive. Whatever replaces,
  // moves or deletes a file therefore calls this first, and address() makes a new one on demand.
  const forget = (uri: string) => {
    const address = addresses.get(uri);
    if (address !== undefined) URL.revokeObjectURL(address);
    addresses.delete(uri);
  };

  /** One transaction, in which the work asks and writes. */
  const change = async (work: (entries: IDBObjectStore, pieces: IDBObjectStore) => Promise<void>) => {
    // IndexedDB commits a transaction by itself once no request is pending, so work may wait for
    // nothing but requests of this one. That is why copy has its content in hand before put
    // starts.
    const transaction = (await open()).transaction(['entries', 'pieces'], 'readwrite', { durability: 'strict' });
    const done = committed(transaction);
    // When work throws, nobody gets to await done, and its rejection would count as unhandled. The
    // await at the end still sees a failed commit.
    done.catch(() => undefined);
    try {
      await work(transaction.objectStore('entries'), transaction.objectStore('pieces'));
    } catch (error) {
      // Takes back what work has already written, such as pieces deleted before a later step
      // failed.
      transaction.abort();
      throw error;
    }
    await done;
  };
  const entryAt = (entries: IDBObjectStore, uri: string) => answered<Entry | undefined>(entries.get(uri) as IDBRequest<Entry | undefined>);

  const blob = async (uri: string): Promise<Blob> => {
    // Entry and pieces are read in one transaction, so no write can come between them and leave an
    // id whose pieces are gone.
    const transaction = (await open()).transaction(['entries', 'pieces']);
    const entry = await entryAt(transaction.objectStore('entries'), uri);
    if (entry === undefined) throw codedError('file_missing');
    return new Blob(await answered<Blob[]>(transaction.objectStore('pieces').getAll(piecesOf(entry.id))));
  };
  /** The browser digests a file as a whole only: one at a time. */
  const hashFile = (uri: string) => digests.run(async () => digest.bytes(new Uint8Array(await (await blob(uri)).arrayBuffer())));

  const put = async (uri: string, content: Blob) => {
    const id = newId();
    forget(uri);
    await change(async (entries, pieces) => {
      const before = await entryAt(entries, uri);
      if (before !== undefined) pieces.delete(piecesOf(before.id));
      entries.put({ id, size: content.size } satisfies Entry, uri);
      // An empty file has an entry but no piece; blob() then joins an empty list into an empty
      // blob.
      if (content.size > 0) pieces.put(content, [id, 0]);
    });
  };

  return {
    directory: 'file:///large/',
    blob,
    async size(uri) {
      const entry = await entryAt((await open()).transaction('entries').objectStore('entries'), uri);
      return entry?.size ?? null;
    },
    async read(uri, offset, length) {
      return new Uint8Array(await (await blob(uri)).slice(offset, offset + length).arrayBuffer());
    },
    async write(uri, offset, bytes) {
      forget(uri);
      await change(async (entries, pieces) => {
        const { id, size } = (await entryAt(entries, uri)) ?? { id: newId(), size: 0 };
        // A gap would break the rule that the pieces, joined, are as long as size says.
        if (offset > size) throw codedError('file_offset_invalid');
        // Writing at the end only adds a piece. Further forward, the file is cut first: with 10
        // bytes in pieces at 0 and 6, writing 3 bytes at 4 leaves pieces at 0 (4 bytes) and 4 (3
        // bytes), size 7.
        if (offset < size) {
          const whole = new Blob(await answered<Blob[]>(pieces.getAll(piecesOf(id))));
          pieces.delete(piecesOf(id));
          if (offset > 0) pieces.put(whole.slice(0, offset), [id, 0]);
        }
        if (bytes.length > 0) pieces.put(new Blob([bytes as Uint8Array<ArrayBuffer>]), [id, offset]);
        entries.put({ id, size: offset + bytes.length } satisfies Entry, uri);
      });
    },
    async copy(source, uri) {
      await put(uri, source.startsWith('file:') ? await blob(source) : await (await fetch(source)).blob());
      // Read back after the commit, so size and hash describe what was stored.
      const copied = await blob(uri);
      return { size: copied.size, sha256: await hashFile(uri) };
    },
    async move(from, to) {
      // Without this, the file would count as its own predecessor and lose its pieces and entry.
      if (from === to) return;
      forget(from);
      forget(to);
      await change(async (entries, pieces) => {
        const [entry, before] = await Promise.all([entryAt(entries, from), entryAt(entries, to)]);
        if (entry === undefined) throw codedError('file_missing');
        if (before !== undefined) pieces.delete(piecesOf(before.id));
        entries.put(entry, to);
        entries.delete(from);
      });
    },
    async delete(uri) {
      forget(uri);
      await change(async (entries, pieces) => {
        const entry = await entryAt(entries, uri);
        if (entry === undefined) return;
        pieces.delete(piecesOf(entry.id));
        entries.delete(uri);
      });
    },
    hashFile,
    availableBytes: estimateFreeBytes,
    async address(uri, mime) {
      const known = addresses.get(uri);
      if (known !== undefined) return known;
      // slice over the full length only attaches the type. The first caller's mime holds until the
      // address is forgotten.
      const address = URL.createObjectURL((await blob(uri)).slice(0, undefined, mime));
      addresses.set(uri, address);
      return address;
    },
  };
}
