// The browser's durable storage. `localStorage` is no substitute: a killed browser forgets its last seconds.
import { inGroups } from './in-groups';
import type { TextChanges, TextStore } from './port';

/** Asked for when first needed, so that the module loads where there is none. */
export type Databases = () => IDBFactory;

export const browserDatabases: Databases = () => indexedDB;

/**
 * Work on an open database. On a full disk a browser closes that under whatever is on its way, and says no more of it: who waited for
 * an answer would wait for ever, and so would all behind.
 */
function whileOpen<T>(database: IDBDatabase | undefined, begin: (resolve: (value: T) => void, reject: (error: unknown) => void) => void) {
  const watch = new AbortController();
  return new Promise<T>((resolve, reject) => {
    const close = () => {
      reject(new Error('storage_closed'));
    };
    database?.addEventListener('close', close, { signal: watch.signal });
    begin(resolve, reject);
  }).finally(() => {
    watch.abort();
  });
}

/** The answer of one request. A request that fails does not take the others of its transaction with it. */
export const answered = <T>(request: IDBRequest<T>): Promise<T> =>
  whileOpen(request.transaction?.db, (resolve, reject) => {
    request.onsuccess = () => {
      resolve(request.result);
    };
    request.onerror = (event) => {
      event.preventDefault();
      reject(request.error ?? new Error('storage_failed'));
    };
  });

/** Settles when everything that the transaction changed is on disk; fails when nothing of it is. */
export const committed = (transaction: IDBTransaction): Promise<void> =>
  whileOpen(transaction.db, (resolve, reject) => {
    transaction.oncomplete = () => {
      resolve();
    };
    transaction.onabort = () => {
      reject(transaction.error ?? new Error('storage_failed'));
    };
  });

/** All pieces of a file, where each lies under the file's id and its own place. */
export const piecesOf = (id: string) => IDBKeyRange.bound([id], [id, []]);

/** Opens a database with these object stores when it is first asked for, and anew when the browser has closed it. */
export function openLater(databases: Databases, name: string, stores: readonly string[]): () => Promise<IDBDatabase> {
  let opened: Promise<IDBDatabase> | undefined;
  const open = async () => {
    const request = databases().open(name, 1);
    request.onupgradeneeded = () => {
      for (const store of stores) request.result.createObjectStore(store);
    };
    const database = await answered(request);
    database.addEventListener('close', () => {
      opened = undefined;
    });
    return database;
  };
  return async () => {
    opened ??= open();
    try {
      return await opened;
    } catch (error) {
      opened = undefined;
      throw error;
    }
  };
}

export function createBrowserTextStore(databases: Databases, name: string): TextStore {
  const open = openLater(databases, name, ['texts']);
  const get = inGroups(async (keys: readonly string[]) => {
    const texts = (await open()).transaction('texts').objectStore('texts');
    return Promise.all(keys.map((key) => answered<string | undefined>(texts.get(key) as IDBRequest<string | undefined>)));
  });
  const change = inGroups(async (changes: readonly TextChanges[]) => {
    const transaction = (await open()).transaction('texts', 'readwrite', { durability: 'strict' });
    const texts = transaction.objectStore('texts');
    for (const [key, text] of changes.flatMap((one) => [...one])) {
      if (text === null) texts.delete(key);
      else texts.put(text, key);
    }
    await committed(transaction);
    return changes.map(() => undefined);
  });
  return {
    get: async (key) => (await get(key)) ?? null,
    set: (key, text) => change(new Map([[key, text]])),
    setAll: change,
    delete: (key) => change(new Map([[key, null]])),
    keys: async () => (await answered((await open()).transaction('texts').objectStore('texts').getAllKeys())) as string[],
  };
}
