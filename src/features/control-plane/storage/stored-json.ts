import { parseJson } from '../../../../lib/json';
import type { RawKeys } from './content-cache-store';

/** A saved value. One that cannot be read or is damaged counts as missing: it reads as undefined, never as an error. */
export async function readStored(store: Pick<RawKeys, 'read'>, key: string): Promise<unknown> {
  return parseJson(await store.read(key).catch(() => null));
}
