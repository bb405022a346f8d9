/** SHA-256 as 64 lower-case hexadecimal digits, off the script thread where the platform can. For short keys use `lib/sha256`. */
export interface Digest {
  text(value: string): Promise<string>;
  bytes(value: Uint8Array): Promise<string>;
}
