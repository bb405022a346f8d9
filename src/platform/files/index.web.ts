import { openPages } from '../other-pages/index.web';
import { browserDatabases } from '../text-store/indexed-db.web';
import { createBrowserFiles } from './indexed-db.web';

export const files = createBrowserFiles({
  databases: browserDatabases,
  pages: openPages('orvo.mobile.files'),
  now: () => Date.now(),
  newId: () => crypto.randomUUID(),
  async estimateFreeBytes() {
    const { quota = 0, usage = 0 } = await navigator.storage.estimate();
    return quota - usage;
  },
});
