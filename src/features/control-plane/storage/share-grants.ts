// Friends whom nobody has told yet that a computer is open to them, by account. There are no names in it, so it may stay when the user
// signs out: without it the friend would never hear.
import { fieldsOf, isName, listOf, parseJson } from '../../../../lib/json';
import { sha256HexOfText } from '../../../../lib/sha256';
import type { RawKeys } from './content-cache-store';

export interface ShareGrant {
  /** The friend's request. */
  readonly request: string;
  readonly person: string;
  /** Names the letter that tells of it, so that it counts once. */
  readonly key: string;
  /** What the friend may use. */
  readonly computers: readonly string[];
  /** The shares that there were before; null once the computer has said that this one is in force. */
  readonly before: readonly string[] | null;
}

const areNames = (value: unknown) => Array.isArray(value) && value.every(isName);

function isGrant(value: unknown): value is ShareGrant {
  const { request, person, key, computers, before } = fieldsOf(value);
  return [request, person, key].every(isName) && areNames(computers) && (before === null || areNames(before));
}

export function createShareGrants(store: RawKeys) {
  const keyOf = (owner: string) => `orvo.mobile.share-grants.${sha256HexOfText(owner)}`;
  return {
    loadShareGrants: async (owner: string): Promise<readonly ShareGrant[]> =>
      listOf(parseJson(await store.read(keyOf(owner)))).filter(isGrant),
    saveShareGrants: (owner: string, grants: readonly ShareGrant[]) =>
      grants.length === 0 ? store.delete(keyOf(owner)) : store.write(keyOf(owner), JSON.stringify(grants)),
  };
}
