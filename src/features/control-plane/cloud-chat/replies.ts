// Takes in what the cloud has said in a chat, and what has become of the prompt that waits there. One read of a chat at a time: a
// slower one would set the cursor back.
import { abortError } from '../../../../lib/coded-error';
import { createSingleFlight } from '../../../../lib/single-flight';
import type { SessionTarget } from '../core/session-target';
import type { KeptChats, Show } from './kept-chats';
import { withEvents, withReceipt } from './model/record';

/** How often one press asks after a prompt that is still being answered. */
const MOST_LOOKS = 3;

const CANCELLED = abortError('cloud_chat_cancelled');

export function createReplies({ begin, workOn }: KeptChats) {
  const reads = createSingleFlight<string>({ abortWhenLeft: true });
  /** What ends the read of each chat. */
  const stops = new Map<string, () => void>();

  const look = async (target: SessionTarget, signal: AbortSignal, show?: Show): Promise<void> => {
    const { client: cloud, scope, take, load, change } = begin(signal);
    const readFrom = async (cursor: string) => {
      let merged: Promise<unknown> = Promise.resolve();
      const merge = (events: unknown, next: unknown) => {
        const work = change(target, (record) => withEvents(record, events, next), show);
        merged = Promise.all([merged, work]);
        merged.catch(() => undefined);
        return work;
      };
      await take(cloud.read(scope(target), cursor, merge));
      await merged;
    };
    for (let looks = 0; looks < MOST_LOOKS; looks++) {
      const record = await load(target);
      if (record === null) return;
      await readFrom(record.cursor);
      if (record.pending === undefined) return;
      const receipt = await take(cloud.lookup(scope(target), record.pending.id));
      if (!receipt) return;
      const { cursor } = await change(target, (now) => withReceipt(now, receipt), show);
      if (receipt.state === 'accepted') continue;
      if (receipt.cursor !== undefined && receipt.cursor !== cursor) await readFrom(cursor);
      return;
    }
  };

  return {
    read(target: SessionTarget, signal: AbortSignal, show?: Show): Promise<void> {
      const key = workOn(target);
      const start = async (shared: AbortSignal) => {
        const reading = new AbortController();
        shared.addEventListener('abort', () => {
          reading.abort();
        });
        stops.set(key, () => {
          reading.abort(CANCELLED);
        });
        try {
          await look(target, reading.signal, show);
        } catch (error) {
          if (reading.signal.reason !== CANCELLED) throw error;
        } finally {
          stops.delete(key);
        }
      };
      return reads.join(key, start, signal);
    },
    /** For a chat whose prompt was cancelled: the cloud may leave its read open without a word. */
    stopReading(target: SessionTarget): void {
      stops.get(workOn(target))?.();
    },
  };
}
