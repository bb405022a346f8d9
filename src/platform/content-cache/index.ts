import { defaultDatabaseDirectory, openDatabaseAsync } from 'expo-sqlite';
import { digest } from '../digest';
import { files } from '../files';
import { createSqliteTextStore } from '../text-store/sqlite';
import { createContentCache } from './create-content-cache';

const NAME = 'content-cache.db';

/** What may be left in it can still be looked for there. */
async function setAside(): Promise<void> {
  const place = `file://${String(defaultDatabaseDirectory)}/${NAME}`;
  for (const ending of ['', '-wal', '-shm'])
    if (files.info(place + ending) !== null) files.move(place + ending, `${place}.damaged${ending}`);
  await Promise.resolve();
}

export const contentCache = createContentCache(
  createSqliteTextStore(() => openDatabaseAsync(NAME), setAside),
  digest,
);
