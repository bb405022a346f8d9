/** AES-GCM with 256 bits. */
export interface Cipher {
  /** `sealed` ends in the 16 bytes of its proof; fails when that is not right. */
  open(sealed: Uint8Array, key: Uint8Array, nonce: Uint8Array): Promise<Uint8Array>;
}
