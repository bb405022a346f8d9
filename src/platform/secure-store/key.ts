import { codedError } from '../../../lib/coded-error';

/** What the phone's secure store refuses, every side refuses. */
export function requireSecureKey(key: string): void {
  if (!/^[\w.-]+$/.test(key)) throw codedError('secure_store_key_invalid');
}
