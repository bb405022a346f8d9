import { digest } from '../digest';
import { browserDatabases, createBrowserTextStore } from '../text-store/indexed-db.web';
import { createContentCache } from './create-content-cache';

export const contentCache = createContentCache(createBrowserTextStore(browserDatabases, 'content-cache'), digest);
