/*
 * Joins the blob store to the browser's database, digest and random ids. Free space is quota minus
 * usage, where a figure the browser omits counts as 0.
 */
import { digest } from '../digest';
import { browserDatabases } from '../text-store/indexed-db.web';
import { createBlobFiles } from './blob-files.web';

export const largeFiles = createBlobFiles({
  databases: browserDatabases,
  digest,
  newId: () => crypto.randomUUID(),
  async estimateFreeBytes() {
    const { quota = 0, usage = 0 } = await navigator.storage.estimate();
    return quota - usage;
  },
});
