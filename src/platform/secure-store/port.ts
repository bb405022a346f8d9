/**
 * Small secrets and settings, encrypted by the phone.
 *
 * Keys hold only letters, digits, ".", "_" and "-". A value that can no longer be decrypted reads as absent.
 * `set` and `delete` settle once the change would survive the end of the process.
 */
export interface SecureStore {
  get(key: string): Promise<string | null>;
  set(key: string, value: string): Promise<void>;
  delete(key: string): Promise<void>;
}
