/**
 * Texts by key, on disk: what the secure store and the content cache have in common. They come back unit for unit as long as
 * they are sound Unicode without NUL, which every JSON text is.
 *
 * `set` and `delete` settle once the change would survive the end of the process. One that was cut off leaves the old text,
 * never a torn one. Changes take effect in the order of the calls.
 */
export interface TextStore {
  get(key: string): Promise<string | null>;
  set(key: string, text: string): Promise<void>;
  /** All of them or none. */
  setAll(texts: ReadonlyMap<string, string>): Promise<void>;
  delete(key: string): Promise<void>;
  /** Of all texts, in no order. */
  keys(): Promise<readonly string[]>;
}

/** By key; null takes a text away. */
export type TextChanges = ReadonlyMap<string, string | null>;
