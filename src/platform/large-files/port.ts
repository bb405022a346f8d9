/**
 * Files that the script never holds whole: copies of what the user attaches, and what came from the computer. Places are `file:`
 * addresses below `directory`, and the folders above a file are made with it.
 *
 * In the browser they lie as blobs in a database of their own, which no start has to read.
 */
export interface LargeFiles {
  /** Ends in "/". */
  readonly directory: string;
  /** Null when there is no such file. */
  size(uri: string): Promise<number | null>;
  /** Fewer bytes than asked for at the file's end. */
  read(uri: string, offset: number, length: number): Promise<Uint8Array>;
  /** Writes at a position up to the file's end, in pieces of at most 1 MiB; in the browser whatever stood behind it goes. */
  write(uri: string, offset: number, bytes: Uint8Array): Promise<void>;
  /** Copies one of these files, or one that the user has picked. Once it answers, the copy outlasts the end of the app. */
  copy(source: string, uri: string): Promise<{ readonly size: number; readonly sha256: string }>;
  /** In place of a file that is there. */
  move(from: string, to: string): Promise<void>;
  /** Nothing happens when there is no such file. */
  delete(uri: string): Promise<void>;
  /** 64 lower-case hexadecimal digits. */
  hashFile(uri: string): Promise<string>;
  availableBytes(): Promise<number>;
  /** Under which image views and players find the file as long as the app runs. */
  address(uri: string, mime: string): Promise<string>;
}
