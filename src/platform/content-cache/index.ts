import { openDatabaseAsync } from 'expo-sqlite';
import { digest } from '../digest';
import { createSqliteTextStore } from '../text-store/sqlite';
import { createContentCache } from './create-content-cache';

export const contentCache = createContentCache(
  createSqliteTextStore(() => openDatabaseAsync('content-cache.db')),
  digest,
);
