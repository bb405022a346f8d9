import { inGroups } from './in-groups';
import type { TextStore } from './port';

/** The part of the phone's database that is used here; tests bring another one. */
export interface SqlDatabase {
  execAsync(source: string): Promise<void>;
  runAsync(source: string, values: string[]): Promise<unknown>;
  getAllAsync<Row>(source: string, values: string[]): Promise<Row[]>;
}

const places = (values: readonly unknown[], place: string) => values.map(() => place).join();

export function createSqliteTextStore(openDatabase: () => Promise<SqlDatabase>): TextStore {
  let opened: Promise<SqlDatabase> | undefined;
  const open = async () => {
    opened ??= openDatabase().then(async (database) => {
      await database.execAsync(
        'PRAGMA journal_mode = WAL; PRAGMA synchronous = FULL; CREATE TABLE IF NOT EXISTS texts (key TEXT PRIMARY KEY, text TEXT NOT NULL) WITHOUT ROWID;',
      );
      return database;
    });
    try {
      return await opened;
    } catch (error) {
      opened = undefined;
      throw error;
    }
  };

  const readAll = async (keys: readonly string[]) => {
    const database = await open();
    const rows = await database.getAllAsync<{ readonly key: string; readonly text: string }>(
      `SELECT key, text FROM texts WHERE key IN (${places(keys, '?')})`,
      [...keys],
    );
    const texts = new Map(rows.map(({ key, text }) => [key, text]));
    return keys.map((key) => texts.get(key) ?? null);
  };
  const get = inGroups(async (keys: readonly string[]) => {
    try {
      return await readAll(keys);
    } catch {
      // One damaged text must not hide the others.
      return keys.map(async (key) => (await readAll([key]))[0] ?? null);
    }
  });

  // One statement changes all or nothing, and needs no transaction that a read could fall into.
  const change = inGroups(async (changes: readonly { readonly key: string; readonly text: string | null }[]) => {
    const database = await open();
    const latest = new Map(changes.map(({ key, text }) => [key, text]));
    const deleted: string[] = [];
    const set: string[] = [];
    for (const [key, text] of latest) {
      if (text === null) deleted.push(key);
      else set.push(key, text);
    }
    if (set.length > 0)
      await database.runAsync(
        `INSERT OR REPLACE INTO texts (key, text) VALUES ${places(Array.from({ length: set.length / 2 }), '(?,?)')}`,
        set,
      );
    if (deleted.length > 0) await database.runAsync(`DELETE FROM texts WHERE key IN (${places(deleted, '?')})`, deleted);
    return [];
  });

  return { get, set: (key, text) => change({ key, text }), delete: (key) => change({ key, text: null }) };
}
