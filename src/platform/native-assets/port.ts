/** Work on large files that the script leaves to the system. A build may have any part of it. */
export interface NativeAssets {
  /** Keeps the partly downloaded files of this owner and drops all others; null drops everything. */
  setRangeCacheOwner?(owner: string | null): Promise<void>;
  /** Once it answers, the copy outlasts the end of the app. SHA-256 as 64 lower-case hexadecimal digits. */
  copyDurable?(source: string, destination: string, size: number): Promise<{ readonly size: number; readonly sha256: string }>;
  hashFile?(uri: string): Promise<string>;
  /** Fails unless the file is this owner's copy, wherever the system has moved the app since. */
  verifyOwnedDraft?(uri: string, ownerHash: string, leaseHash: string, size: number, sha256: string): Promise<void>;
}

/** Answers null where the build has no such module. */
export type LoadNativeAssets = () => Promise<NativeAssets | null>;
