interface FileInfo {
  /** 0 for a directory. */
  readonly size: number;
  /** Milliseconds since the Unix epoch; 0 for a directory. */
  readonly modifiedAt: number;
  readonly directory: boolean;
}

/**
 * The app's own files, synchronously: nothing can come between the steps of one write.
 *
 * Places are `file:` addresses below the two directories, which end in "/". A failure throws; reading or deleting what is not
 * there does too, and so does writing below a directory that was not made.
 * In the browser the tree lies in memory, filled by `ready` before the app starts and written behind in order.
 */
export interface Files {
  readonly documentDirectory: string;
  readonly cacheDirectory: string;
  ready(): Promise<void>;
  /** Settles when every change so far would survive the end of the process. */
  flushed(): Promise<void>;
  /** Settles when the file is here as the app's other pages have saved it. */
  follow(uri: string): Promise<void>;
  info(uri: string): FileInfo | null;
  /** The names in a directory, as they stand in an address, in alphabetical order. */
  list(directory: string): readonly string[];
  /** Makes the missing ones above it too; one that is there stays as it is. */
  makeDirectory(uri: string): void;
  readText(uri: string): string;
  writeText(uri: string, text: string): void;
  /** Fewer bytes than asked for at the file's end. */
  readBytes(uri: string, offset: number, length: number): Uint8Array;
  /** Writes at a position up to the file's end; there it appends. Pieces of at most 1 MiB, since this holds up the script. */
  writeBytes(uri: string, offset: number, bytes: Uint8Array): void;
  md5(uri: string): string;
  /** Renames a file or a directory. A file replaces a file; a process that ends meanwhile may leave `from` alone. */
  move(from: string, to: string): void;
  /** Deletes a file, or a directory with all that it holds. */
  delete(uri: string): void;
  freeBytes(): number;
}
