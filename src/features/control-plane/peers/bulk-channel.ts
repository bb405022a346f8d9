// A second channel beside the main one, so that large uploads do not hold up what the user does. Only their bodies travel on it;
// the answers come over the main channel.
import type { Clock } from '../../../../lib/clock';
import { codedError } from '../../../../lib/coded-error';
import type { RequestChunkFrame } from '../../../../shared/mobile-net-core/dc-chunk-format';
import { DC_SEND_LIMITS } from '../../../../shared/mobile-net-core/dc-priority-queue';
import type { DataChannel } from '../../../platform/peer-connection/port';
import type { ChannelTraffic } from './channel-traffic';
import { sendRequestChunks } from './send-request-chunks';

const UPLOADS: readonly string[] = ['/agent/asset/upload/chunk', '/agent/mobile/relay-attachment'];

export function createBulkChannel(clock: Clock, traffic: ChannelTraffic) {
  let channel: DataChannel | undefined;
  return {
    attach(next: DataChannel): void {
      channel = next;
      next.listen({
        end() {
          if (channel === next) channel = undefined;
        },
      });
    },
    carries: (path: string) => channel?.readyState === 'open' && UPLOADS.includes(path),
    /**
     * Settles when the body has to go another way, from its first frame on: the channel was lost, before or after it took the last
     * frame. Otherwise it settles when the signal aborts, that is when the answer is there.
     */
    async carry(frames: Iterable<RequestChunkFrame>, answered: AbortSignal): Promise<void> {
      const own = channel;
      if (own === undefined || answered.aborted) return;
      const over = new AbortController();
      const leave = () => {
        over.abort();
      };
      const forget = own.listen({ end: leave });
      answered.addEventListener('abort', leave);
      const send = (frame: RequestChunkFrame) => {
        if (own.readyState !== 'open') throw codedError('rtc_bulk_channel_closed');
        const text = JSON.stringify(frame);
        own.send(text);
        traffic.sent(frame, text);
      };
      const isFull = () => own.bufferedAmount >= DC_SEND_LIMITS.highWater;
      try {
        await sendRequestChunks(frames, { isFull, send }, clock, over.signal);
        await aborted(over.signal);
      } catch {
        // The main channel has to take it.
      } finally {
        forget();
        answered.removeEventListener('abort', leave);
      }
    },
  };
}
export type BulkChannel = ReturnType<typeof createBulkChannel>;

const aborted = (signal: AbortSignal) =>
  new Promise<void>((resolve) => {
    if (signal.aborted) resolve();
    else
      signal.addEventListener(
        'abort',
        () => {
          resolve();
        },
        { once: true },
      );
  });
