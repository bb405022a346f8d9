import type { HttpReply } from '../http/port';

export interface EventStreamRequest {
  readonly url: string;
  readonly headers?: Readonly<Record<string, string>>;
  readonly signal: AbortSignal;
}

/** Opens a stream of server-sent events. The reply's text comes piece by piece, split at any character; framing is the reader's. */
export interface EventStreams {
  open(request: EventStreamRequest): Promise<{ readonly reply: HttpReply; readonly text: AsyncIterable<string> }>;
}
