import type { StorageProcess } from '../storage-faults';
import { createMemoryTextStore } from '../text-store/memory';
import { createSecureStore } from './create-secure-store';
import type { SecureStore } from './port';

/** Keeps its values in the given map, which a later process may take over. */
export function createMemorySecureStore(values?: Map<string, string>, process?: StorageProcess): SecureStore {
  return createSecureStore(createMemoryTextStore(values, process));
}
