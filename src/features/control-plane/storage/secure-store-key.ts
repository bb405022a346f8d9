// Any text as a key of the phone's secure store, which itself takes only letters, digits, ".", "_" and "-".
//
//   "orvo.mobile.last-alive"  stays as it is, with its bare value
//   "a:b"                     becomes the namespace and 0061003a0062, and its value carries the key: ["a:b", value]
import { codedError } from '../../../../lib/coded-error';
import { listOf, parseJson } from '../../../../lib/json';

const SECURE_KEY_NAMESPACE = 'orvo.mobile.secure-key-v1.';
const WRAPPED_VALUE = 'orvo.mobile.secure-value-v1:';

/** Whether the secure store itself takes the key. */
export function isLegacySecureStoreKey(key: string): boolean {
  return /^[\w.-]+$/.test(key);
}

export function secureStoreKey(key: string): string {
  if (key === '') throw codedError('storage_key_empty');
  if (isLegacySecureStoreKey(key) && !key.startsWith(SECURE_KEY_NAMESPACE)) return key;
  let encoded = SECURE_KEY_NAMESPACE;
  for (let at = 0; at < key.length; at++) encoded += key.charCodeAt(at).toString(16).padStart(4, '0');
  return encoded;
}

export function wrapSecureValue(key: string, value: string): string {
  return WRAPPED_VALUE + JSON.stringify([key, value]);
}

/** The value that lies wrapped under `storageKey`; undefined for a bare text, which belongs to the literal key of that name. */
export function unwrapSecureValue(storageKey: string, stored: string): string | undefined {
  if (!stored.startsWith(WRAPPED_VALUE)) return undefined;
  const wrapped = listOf(parseJson(stored.slice(WRAPPED_VALUE.length)));
  const [key, value] = wrapped;
  if (wrapped.length !== 2 || typeof key !== 'string' || typeof value !== 'string' || key === '' || key === storageKey) return undefined;
  return secureStoreKey(key) === storageKey ? value : undefined;
}
