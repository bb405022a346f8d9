import { digest } from '../digest';
import { browserDatabases, createBrowserTextStore } from '../text-store/indexed-db.web';
import { createContentCache } from './create-content-cache';
import type { ContentCache } from './port';

const DATABASE = 'content-cache';

export const contentCache: ContentCache = {
  ...createContentCache(createBrowserTextStore(browserDatabases, DATABASE), digest),
  takeTurn: (name, work) => navigator.locks.request(`${DATABASE}.${name}`, work),
};
