// Saved texts as values. A text that is missing or damaged reads as undefined, never as an error.
import type { RawKeys } from './content-cache-store';

export function parseStored(text: string | null): unknown {
  if (text === null) return undefined;
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

/** The same for a store that may fail: what cannot be read counts as missing. */
export async function readStored(store: Pick<RawKeys, 'read'>, key: string): Promise<unknown> {
  return parseStored(await store.read(key).catch(() => null));
}
