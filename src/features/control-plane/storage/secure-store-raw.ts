// Lets any text serve as a key of the phone's secure store.
//
// A bare text that was once stored under an encoded name belongs to the literal key of that name. It is moved to its own
// encoded place before anything overwrites it, so that no key ever loses or shows another's value.
import { createKeyedQueue } from '../../../../lib/serial-queue';
import type { SecureStore } from '../../../platform/secure-store/port';
import { isLegacySecureStoreKey, secureStoreKey, unwrapSecureValue, wrapSecureValue } from './secure-store-key';

export class SecureStoreRaw {
  readonly #store: SecureStore;
  readonly #queues = createKeyedQueue<string>();

  constructor(store: SecureStore) {
    this.#store = store;
  }

  /** Calls for a plain key keep their order. Encoded keys may lie in each other's places, so all of them wait in one line. */
  async #inTurn<T>(key: string, work: () => Promise<T>): Promise<T> {
    return this.#queues.run(secureStoreKey(key) === key ? key : '', work);
  }

  read(key: string): Promise<string | null> {
    return this.#inTurn(key, async () => {
      const place = secureStoreKey(key);
      const stored = await this.#store.get(place);
      if (place === key) return stored;
      if (stored !== null) {
        const own = unwrapSecureValue(place, stored);
        if (own !== undefined) return own;
        await this.#preserveAlias(place);
      }
      const literal = await this.#literalValue(key);
      if (literal === undefined) return null;
      await this.#writeEncoded(key, literal);
      await this.#store.delete(key);
      return literal;
    });
  }

  write(key: string, value: string): Promise<void> {
    return this.#inTurn(key, async () => {
      if (secureStoreKey(key) === key) return this.#store.set(key, value);
      await this.#writeEncoded(key, value);
      await this.#deleteLiteral(key);
    });
  }

  delete(key: string): Promise<void> {
    return this.#inTurn(key, async () => {
      const place = secureStoreKey(key);
      if (place !== key) await this.#preserveAlias(place);
      await this.#store.delete(place);
      if (place !== key) await this.#deleteLiteral(key);
    });
  }

  async #writeEncoded(key: string, value: string): Promise<void> {
    const place = secureStoreKey(key);
    await this.#preserveAlias(place);
    await this.#store.set(place, wrapSecureValue(key, value));
  }

  async #preserveAlias(place: string): Promise<void> {
    const alias = await this.#store.get(place);
    if (alias === null || unwrapSecureValue(place, alias) !== undefined) return;
    const aliasPlace = secureStoreKey(place);
    const kept = await this.#store.get(aliasPlace);
    if (kept === null || unwrapSecureValue(aliasPlace, kept) === undefined) await this.#writeEncoded(place, alias);
  }

  /** A key that the secure store takes, yet is kept encoded, may still hold a bare value from before. */
  async #literalValue(key: string): Promise<string | undefined> {
    if (!isLegacySecureStoreKey(key)) return undefined;
    const stored = await this.#store.get(key);
    return stored === null || unwrapSecureValue(key, stored) !== undefined ? undefined : stored;
  }

  async #deleteLiteral(key: string): Promise<void> {
    if ((await this.#literalValue(key)) !== undefined) await this.#store.delete(key);
  }
}
