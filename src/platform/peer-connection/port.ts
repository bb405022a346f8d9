export interface IceServer {
  readonly urls: readonly string[];
  readonly username?: string;
  readonly credential?: string;
}

export interface DataChannelEvents {
  readonly open?: () => void;
  readonly message?: (text: string) => void;
  /** Closed or broken: nothing passes any more. May be told twice. */
  readonly end?: () => void;
}

/** Ordered and reliable. Only text is heard. */
export interface DataChannel {
  readonly readyState: 'connecting' | 'open' | 'closing' | 'closed';
  /** Bytes that were sent and have not left yet. */
  readonly bufferedAmount: number;
  /** Throws while the channel is not open. */
  send(text: string): void;
  close(): void;
  /** The result ends the listening. */
  listen(events: DataChannelEvents): () => void;
}

export interface PeerConnectionEvents {
  /** One more way to reach this phone; null: there will be no others. */
  readonly candidate?: (text: string | null) => void;
  readonly gathering?: () => void;
  readonly ice?: () => void;
}

/** The phone's end of a direct line to another machine. It is the one that calls. */
export interface PeerConnection {
  createChannel(label: string): DataChannel;
  /** Writes the offer and begins to look for ways to be reached. */
  offer(): Promise<void>;
  /** The offer with every way found so far; empty before there is one. */
  readonly localSdp: string;
  readonly gathering: 'new' | 'gathering' | 'complete';
  readonly ice: 'new' | 'checking' | 'connected' | 'completed' | 'disconnected' | 'failed' | 'closed';
  acceptAnswer(sdp: string): Promise<void>;
  /** A way to reach the other machine. */
  addCandidate(text: string): Promise<void>;
  /** The W3C's reports, in their order. */
  statistics(): Promise<readonly unknown[]>;
  /** Ends its channels too. */
  close(): void;
  /** The result ends the listening. */
  listen(events: PeerConnectionEvents): () => void;
}

export interface PeerConnections {
  create(servers: readonly IceServer[]): Promise<PeerConnection>;
}
