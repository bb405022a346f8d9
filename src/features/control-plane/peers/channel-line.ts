// The main channel of a peer connection: who waits for an answer on it, and frames on their way out. While the channel is full
// they wait in a queue, where urgent ones overtake.
import type { Clock } from '../../../../lib/clock';
import { codedError, CodedError } from '../../../../lib/coded-error';
import type { JsonRecord } from '../../../../lib/json';
import { DC_SEND_LIMITS, DcPriorityQueue } from '../../../../shared/mobile-net-core/dc-priority-queue';
import { dcSendPriority } from '../../../../shared/mobile-net-core/dc-send-priority';
import type { DataChannel } from '../../../platform/peer-connection/port';
import type { ChannelTraffic } from './channel-traffic';
import type { OutgoingFrame } from './model/channel-frame';

/** Whoever sent a call and has no final answer yet. */
interface Waiter {
  /** Of the call, for the traffic figures. */
  readonly category: string;
  receive(frame: JsonRecord, text: string): void;
  /** The channel has closed. */
  lost(): void;
}

/** A newer connection has taken this one's place: it finishes what is under way and begins nothing. */
class RetiredTransportError extends CodedError {
  constructor() {
    super('rtc_link_superseded');
    this.name = 'RetiredTransportError';
  }
}

interface ChannelLineOptions {
  readonly channel: DataChannel;
  readonly clock: Pick<Clock, 'schedule'>;
  readonly traffic: ChannelTraffic;
  /** Forgets pieces of answers to this call that have come so far. */
  readonly dropPieces: (id: string) => void;
  /** The channel takes no frames any more. */
  readonly markLost: () => void;
}

export function createChannelLine({ channel, clock, traffic, dropPieces, markLost }: ChannelLineOptions) {
  const queue = new DcPriorityQueue(channel, markLost, clock.schedule);
  const waiters = new Map<string, Waiter>();
  let lastId = 0;
  let isClosed = false;
  let isRetired = false;
  let idle = () => undefined as void;

  const line = {
    isOpen: () => !isClosed && channel.readyState === 'open',
    /** Why no new call can begin; undefined while it can. */
    refusal(): Error | undefined {
      if (!line.isOpen()) return codedError('rtc_closed');
      return isRetired ? new RetiredTransportError() : undefined;
    },
    retire(): void {
      isRetired = true;
    },

    nextId: (kind = 'rtc_') => `${kind}${++lastId}`,
    wait(id: string, waiter: Waiter): void {
      waiters.set(id, waiter);
    },
    waiter: (id: string) => waiters.get(id),
    /** False when the call has ended before: whoever ends it is the only one to say so. */
    end(id: string): boolean {
      if (!waiters.delete(id)) return false;
      dropPieces(id);
      queue.cancel(id);
      if (waiters.size === 0) idle();
      return true;
    },
    /** Runs once nobody waits for anything. */
    whenIdle(run: () => void): void {
      if (waiters.size === 0) run();
      else idle = run;
    },

    /** Bytes that have not left yet. */
    get waitingBytes() {
      return channel.bufferedAmount + queue.bytes;
    },
    isFull: () => line.waitingBytes >= DC_SEND_LIMITS.highWater,
    /** With `first` it goes out even over a full channel, unless others wait already. Throws when it can neither leave nor wait. */
    sendEnvelope(frame: OutgoingFrame, first = false): void {
      const text = JSON.stringify(frame);
      if (queue.pending === 0 && (first || channel.bufferedAmount < DC_SEND_LIMITS.highWater)) channel.send(text);
      else {
        const priority = dcSendPriority(frame);
        const overtakes = frame.type === 'request' && (frame.action === 'rtc_commit' || frame.path === '/agent/health');
        if (overtakes) queue.enqueueFirst(frame.request_id, text, priority);
        else queue.enqueue(frame.request_id, text, priority);
      }
      traffic.sent(frame, text);
    },
    /** Tells the computer that nobody waits for this answer any more. */
    sendCancel(id: string): void {
      if (isClosed) return;
      try {
        line.sendEnvelope({ type: 'cancel', request_id: id });
      } catch {
        // It then works for nobody.
      }
    },

    close(): void {
      isClosed = true;
      queue.close();
      for (const [id, waiter] of Array.from(waiters)) if (waiters.has(id)) waiter.lost();
      channel.close();
    },
  };
  return line;
}
export type ChannelLine = ReturnType<typeof createChannelLine>;
