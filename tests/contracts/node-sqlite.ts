import sqlite from 'node-sqlite3-wasm';
import type { SqlDatabase } from '../../src/platform/text-store/sqlite';

/** The phone's database module over SQLite in WebAssembly. It has no write-ahead log there. */
export function openNodeSqlite(path: string): Promise<SqlDatabase> {
  const database = new sqlite.Database(path);
  return Promise.resolve({
    async execAsync(source) {
      await Promise.resolve();
      database.exec(source.replace('WAL', 'DELETE'));
    },
    async runAsync(source, values) {
      await Promise.resolve();
      return database.run(source, values);
    },
    async getAllAsync<Row>(source: string, values: string[]) {
      await Promise.resolve();
      return database.all(source, values) as Row[];
    },
  });
}
