export interface FileInfo {
  readonly size: number;
  /** Milliseconds since the Unix epoch. */
  readonly modifiedAt: number;
  readonly directory: boolean;
}

/**
 * The app's own files, synchronously: nothing can come between the steps of one write.
 *
 * Places are `file:` addresses below the two directories. A failure throws; reading or deleting what is not there does too.
 * In the browser the tree lies in memory, filled by `ready` before the app starts and written behind in order.
 */
export interface Files {
  readonly documentDirectory: string;
  readonly cacheDirectory: string;
  ready(): Promise<void>;
  /** Settles when every change so far would survive the end of the process. */
  flushed(): Promise<void>;
  info(uri: string): FileInfo | null;
  list(directory: string): readonly string[];
  makeDirectory(uri: string): void;
  readText(uri: string): string;
  writeText(uri: string, text: string): void;
  readBytes(uri: string, offset: number, length: number): Uint8Array;
  /** Writes at a position; at the file's end it appends. Pieces of at most 1 MiB, since this holds up the script. */
  writeBytes(uri: string, offset: number, bytes: Uint8Array): void;
  md5(uri: string): string;
  /** Renames over an existing file in one step where the platform can. */
  move(from: string, to: string): void;
  delete(uri: string): void;
  freeBytes(): number;
}
