export interface LinkSocket {
  send(text: string): void;
  /** Nothing is heard of it afterwards. */
  close(reason: string): void;
}

export interface SocketEvents {
  readonly message: (text: string) => void;
  /** Once; with the reason that the other side gives, if any. */
  readonly ended: (reason: string) => void;
}

/** A line on which both sides speak, opened with headers. Null where the platform cannot send any: a browser. */
export type LinkSockets = { open(url: string, headers: Readonly<Record<string, string>>, events: SocketEvents): LinkSocket } | null;
