export interface ReceivedFile {
  /** A copy that stays until `clear`. */
  readonly uri: string;
  /** As the other app calls it: the same file has the same address. */
  readonly from: string;
  readonly name: string;
  readonly mime: string;
  /** Null when the copy could not be made. */
  readonly size: number | null;
}

/** What another app has just handed to this one. The system keeps one delivery, and may hand it over again later. */
export interface ReceivedFiles {
  isWaiting(): boolean;
  /** Files only: a text or a link is none. Each call copies all of them anew. */
  take(): Promise<readonly ReceivedFile[]>;
  /** Deletes every copy. */
  clear(): void;
}
