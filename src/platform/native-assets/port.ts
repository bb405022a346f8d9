/** The system side's cache of partly downloaded files. A build may have any part of it. */
export interface NativeAssets {
  /** Keeps the files of this owner and drops all others; null drops everything. */
  setRangeCacheOwner?(owner: string | null): Promise<void>;
}

/** Answers null where the build has no such module. */
export type LoadNativeAssets = () => Promise<NativeAssets | null>;
