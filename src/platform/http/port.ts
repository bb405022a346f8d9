export interface HttpRequest {
  readonly url: string;
  readonly method: string;
  readonly headers?: Readonly<Record<string, string>>;
  readonly body?: string | Uint8Array;
  readonly signal?: AbortSignal;
  /** Refused redirects fail like a network failure. Default: followed. */
  readonly refuseRedirects?: boolean;
}

export interface HttpReply {
  readonly status: number;
  readonly statusText: string;
  /** Lower-case names. */
  readonly headers: Readonly<Record<string, string>>;
  /** The whole body. A body that was cut off fails instead of looking complete. */
  text(): Promise<string>;
  bytes(): Promise<Uint8Array>;
  /** The body as it arrives. Whoever takes their time gets what has come meanwhile together. Use one of the three, once. */
  pieces(): AsyncIterable<Uint8Array>;
}

/**
 * HTTP without ambient credentials or caches. It settles once status and headers are there, whatever the status.
 *
 * A failure of the network is a `TypeError`; an aborted request rejects with its signal's reason. There is no time limit
 * of its own: callers bring a budget.
 */
export interface Http {
  request(request: HttpRequest): Promise<HttpReply>;
}
