// How a computer takes part in a direct line: it answers the phone's offer, and then hears of every channel on it.
import type { DataChannel } from '../../src/platform/peer-connection/port';

export interface Answered {
  readonly sdp: string;
  /** One more way to reach the phone. */
  addCandidate(text: string): void;
  close(): void;
}

export interface Answering {
  /** Fails when the offer makes no sense. */
  answer(offer: string, hear: (channel: DataChannel, label: string) => void): Promise<Answered>;
}
