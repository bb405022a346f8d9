export interface ReceivedFile {
  /** A copy that stays until `clear`; null when it could not be made. */
  readonly uri: string | null;
  /** As the other app calls it: the same file has the same address. */
  readonly from: string;
  readonly name: string;
  readonly mime: string;
  /** 0 when that is unknown. */
  readonly size: number;
}

/** What another app has just handed to this one. The system keeps one delivery, and may hand it over again later. */
export interface ReceivedFiles {
  isWaiting(): boolean;
  /** Files only: a text or a link is none. Each call copies all of them anew. */
  take(): Promise<readonly ReceivedFile[]>;
  /** Lets go of what was taken last, with every copy. What was handed over since stays. */
  clear(): void;
}
