import { deleteItemAsync, getItemAsync, setItemAsync } from 'expo-secure-store';
import { createSecureStore } from './create-secure-store';

/** The phone has lost the key of a value, for instance because the app was installed anew. */
const undecipherable = new Set(['ERR_DECRYPT', 'ERR_KEY_STORE']);

export const secureStore = createSecureStore({
  async get(key) {
    try {
      return await getItemAsync(key);
    } catch (error) {
      const code: unknown = error instanceof Error ? Reflect.get(error, 'code') : undefined;
      if (typeof code === 'string' && undecipherable.has(code)) return null;
      throw error;
    }
  },
  set: setItemAsync,
  delete: deleteItemAsync,
});
