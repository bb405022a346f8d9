import { deleteItemAsync, getItemAsync, setItemAsync } from 'expo-secure-store';
import { wait } from '../../../lib/clock';
import { createKeyedQueue } from '../../../lib/serial-queue';
import { clock } from '../clock';
import { createSecureStore } from './create-secure-store';

/** The phone cannot decrypt a value: for a moment, as some phones do, or for good. */
const undecipherable = new Set<unknown>(['ERR_DECRYPT', 'ERR_KEY_STORE']);

/** Whoever took a passing fault for a loss would sign the user out. */
const TRIES = 4;
const PAUSE_MS = 100;

/** The system would let calls for one key overtake each other. */
const queue = createKeyedQueue<string>();

async function read(key: string, triesLeft = TRIES - 1): Promise<string | null> {
  try {
    return await getItemAsync(key);
  } catch (error) {
    if (!(error instanceof Error && 'code' in error && undecipherable.has(error.code))) throw error;
    if (triesLeft === 0) return null;
  }
  await wait(clock, PAUSE_MS);
  return read(key, triesLeft - 1);
}

export const secureStore = createSecureStore({
  get: (key) => queue.run(key, () => read(key)),
  set: (key, value) => queue.run(key, () => setItemAsync(key, value)),
  delete: (key) => queue.run(key, () => deleteItemAsync(key)),
});
