// A large body on its way out: one frame after the other, as fast as the channel takes them, and never holding up other work.
import { wait, type Clock } from '../../../../lib/clock';
import type { RequestChunkFrame } from '../../../../shared/mobile-net-core/dc-chunk-format';

const FULL_CHANNEL_PAUSE_MS = 10;
const FRAMES_IN_A_ROW = 4;

/** A way out for such frames. Both throw when it has ended. */
interface BodyLane {
  /** Whether the next frame, of this number, has to wait. */
  isFull(seq: number): boolean;
  send(frame: RequestChunkFrame): void;
}

/** Settles when every frame is handed over; an aborted signal ends it between two. */
export async function sendRequestChunks(
  frames: Iterable<RequestChunkFrame>,
  lane: BodyLane,
  clock: Clock,
  signal: AbortSignal,
): Promise<void> {
  for (const frame of frames) {
    if (frame.seq > 0 && frame.seq % FRAMES_IN_A_ROW === 0) await wait(clock, 0, signal);
    while (lane.isFull(frame.seq)) await wait(clock, FULL_CHANNEL_PAUSE_MS, signal);
    if (signal.aborted) return;
    lane.send(frame);
  }
}
