import { deleteItemAsync, getItemAsync, setItemAsync } from 'expo-secure-store';
import { createKeyedQueue } from '../../../lib/serial-queue';
import { createSecureStore } from './create-secure-store';

/** The phone has lost the key of a value, for instance because the app was installed anew. */
const undecipherable = new Set(['ERR_DECRYPT', 'ERR_KEY_STORE']);

/** The system would let calls for one key overtake each other. */
const queue = createKeyedQueue<string>();

async function read(key: string): Promise<string | null> {
  try {
    return await getItemAsync(key);
  } catch (error) {
    const code: unknown = error instanceof Error ? Reflect.get(error, 'code') : undefined;
    if (typeof code === 'string' && undecipherable.has(code)) return null;
    throw error;
  }
}

export const secureStore = createSecureStore({
  get: (key) => queue.run(key, () => read(key)),
  set: (key, value) => queue.run(key, () => setItemAsync(key, value)),
  delete: (key) => queue.run(key, () => deleteItemAsync(key)),
});
