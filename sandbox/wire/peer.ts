// What a service of the outside world is to the rest of the sandbox: something that answers requests.
//
// The same peers answer in memory (tests, simulations with a clock of their own) and behind real ports (`serve/`).

export interface PeerRequest {
  readonly method: string;
  readonly url: URL;
  /** Lower-case names. */
  readonly headers: Readonly<Record<string, string>>;
  readonly body: Uint8Array;
  /** Aborts when the asker has gone. */
  readonly signal: AbortSignal;
}

export interface PeerReply {
  readonly status: number;
  readonly headers?: Readonly<Record<string, string>>;
  /** Text or bytes at once, or a stream that goes on until it ends or the asker leaves. */
  readonly body?: string | Uint8Array | AsyncIterable<string | Uint8Array>;
}

export type Peer = (request: PeerRequest) => Promise<PeerReply>;
