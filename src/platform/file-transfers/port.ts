export interface FilePart {
  /** Among the app's large files. */
  readonly uri: string;
  readonly offset: number;
  readonly length: number;
}

interface SendOptions {
  /** Default: POST. */
  readonly method?: 'POST' | 'PUT';
  readonly headers: Readonly<Record<string, string>>;
  readonly signal?: AbortSignal;
  /** Bytes of this part, where the platform counts them. */
  readonly onSent?: (bytes: number) => void;
}

/** A part of a file, ready to go. */
interface FileSlice {
  /** As the body of a request; settles with whatever is answered. */
  send(url: string, options: SendOptions): Promise<{ readonly status: number; readonly text: string }>;
  /** Whether it was sent or not. */
  discard(): Promise<void>;
}

/** Large files between the phone and an address, past the script. A failure of the network is a `TypeError`, as of `Http`. */
export interface FileTransfers {
  cut(part: FilePart): Promise<FileSlice>;
  /**
   * Writes this part of what lies under the address to the same place of the file, or less of it at the end. Fails with
   * "asset_truncated", and writes nothing, when another part is answered.
   */
  fetch(url: string, part: FilePart, signal?: AbortSignal): Promise<{ readonly size: number; readonly written: number }>;
}
