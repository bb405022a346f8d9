// Runs in a page: the app's store as screens have it, on the browser's own storage.
import { createDefaultRuntimeHost } from '../../../src/features/control-plane/runtime/host';
import { createStorageFacade } from '../../../src/features/control-plane/storage/storage-facade';
import { clock } from '../../../src/platform/clock';
import { contentCache } from '../../../src/platform/content-cache';
import { files } from '../../../src/platform/files';
import { secureStore } from '../../../src/platform/secure-store';
import { createMemoryRuntime } from '../../memory-runtime';

const storage = createStorageFacade({ secureStore, contentCache, files, clock });
const host = createDefaultRuntimeHost(createMemoryRuntime(undefined, { storage }).deps);
host.start();

async function openStore() {
  await host.store.getState().hydrate();
  return host.store;
}
Object.assign(globalThis, { openStore, storage });
