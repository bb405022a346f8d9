// Texts by key in a database on the phone. What is read or written in the same moment shares one statement.
import { inGroups } from './in-groups';
import type { TextChanges, TextStore } from './port';

/** The part of the phone's database that is used here; tests bring another one. */
export interface SqlDatabase {
  execAsync(source: string): Promise<void>;
  runAsync(source: string, values: string[]): Promise<unknown>;
  getAllAsync<Row>(source: string, values: string[]): Promise<Row[]>;
  closeAsync?(): Promise<void>;
}

const places = (values: readonly unknown[], place: string) => values.map(() => place).join();

/** SQLite's words for a file that is damaged, and for one that is no database at all. */
const DAMAGED = /malformed|not a database/i;

async function close(database: SqlDatabase | undefined): Promise<void> {
  try {
    await database?.closeAsync?.();
  } catch {
    // The file is taken away all the same.
  }
}

/** `setAside` takes a file away that can never be opened again; an empty one then takes its place. */
export function createSqliteTextStore(openDatabase: () => Promise<SqlDatabase>, setAside?: () => Promise<void>): TextStore {
  let opened: Promise<SqlDatabase> | undefined;
  let isSetAside = false;
  const prepare = async (): Promise<SqlDatabase> => {
    let database: SqlDatabase | undefined;
    try {
      database = await openDatabase();
      await database.execAsync(
        'PRAGMA journal_mode = WAL; PRAGMA synchronous = FULL; CREATE TABLE IF NOT EXISTS texts (key TEXT PRIMARY KEY, text TEXT NOT NULL) WITHOUT ROWID;',
      );
      return database;
    } catch (error) {
      if (setAside === undefined || isSetAside || !DAMAGED.test(String(error))) throw error;
      isSetAside = true;
      await close(database);
      await setAside();
      return prepare();
    }
  };
  const open = async () => {
    opened ??= prepare();
    try {
      return await opened;
    } catch (error) {
      opened = undefined;
      throw error;
    }
  };

  const get = inGroups(async (keys: readonly string[]) => {
    const database = await open();
    const rows = await database.getAllAsync<{ readonly key: string; readonly text: string }>(
      `SELECT key, text FROM texts WHERE key IN (${places(keys, '?')})`,
      [...keys],
    );
    const texts = new Map(rows.map(({ key, text }) => [key, text]));
    return keys.map((key) => texts.get(key) ?? null);
  });

  // One statement changes all or nothing, and needs no transaction that a read could fall into.
  const change = inGroups(async (changes: readonly TextChanges[]) => {
    const database = await open();
    const deleted: string[] = [];
    const set: string[] = [];
    for (const [key, text] of new Map(changes.flatMap((one) => [...one]))) {
      if (text === null) deleted.push(key);
      else set.push(key, text);
    }
    if (set.length > 0)
      await database.runAsync(
        `INSERT OR REPLACE INTO texts (key, text) VALUES ${places(Array.from({ length: set.length / 2 }), '(?,?)')}`,
        set,
      );
    if (deleted.length > 0) await database.runAsync(`DELETE FROM texts WHERE key IN (${places(deleted, '?')})`, deleted);
    return changes.map(() => undefined);
  });

  return {
    get,
    set: (key, text) => change(new Map([[key, text]])),
    setAll: change,
    delete: (key) => change(new Map([[key, null]])),
    async keys() {
      const rows = await (await open()).getAllAsync<{ readonly key: string }>('SELECT key FROM texts', []);
      return rows.map(({ key }) => key);
    },
  };
}
