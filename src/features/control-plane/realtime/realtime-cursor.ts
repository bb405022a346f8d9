// The long-lived place in one stream of events. With a checkpoint whose facts were verified it starts there, without asking the
// engine for everything again.
//
// Where no acknowledgement makes the ledger whole again, a new cursor does: each fresh start of the connection restores one from a read.
import { isWhole } from '../../../../lib/json';
import type { CheckpointCursor } from '../storage/model/snapshot-format';
import { createEventConsumer } from './event-consumer';
import type { EventConsumer, EventConsumerOptions } from './event-consumer';
import type { RealtimeFrame, ResumePoint } from './model/realtime-frame';
import type { ResyncRequest } from './model/resync';

export class RealtimeCursor {
  readonly #options: EventConsumerOptions;
  #consumer: EventConsumer;
  #lastRecovery: ResyncRequest | undefined;

  constructor(options: EventConsumerOptions) {
    this.#options = options;
    this.#consumer = this.#createConsumer();
  }

  /** The ledger of the moment: a restored checkpoint may replace it. */
  get consumer(): EventConsumer {
    return this.#consumer;
  }

  get scope(): string {
    return this.#options.scope;
  }

  get boot(): string | null {
    return this.#consumer.status().boot;
  }

  get seq(): number {
    return this.#consumer.status().committedCursor;
  }

  /** The last resync that any of its ledgers asked for. */
  get recoveryRequest(): ResyncRequest | undefined {
    return this.#lastRecovery;
  }

  /** Begins a connection. Without a resume point the stream starts at the present: whoever opens it reads the state, too. */
  begin(): ResumePoint | undefined {
    return this.#consumer.beginConnection();
  }

  acceptFrame(frame: RealtimeFrame, connectionGeneration?: number): Promise<void> {
    return this.#consumer.acceptFrame(frame, connectionGeneration);
  }

  feedChunk(chunk: string | Uint8Array, connectionGeneration?: number, final = false): Promise<void> {
    return this.#consumer.feedChunk(chunk, connectionGeneration, final);
  }

  /**
   * The app's state holds every event up to a checkpoint. True when the cursor then stands there or beyond and nothing is missing;
   * events behind it may still be under way.
   */
  restoreReadCheckpoint(checkpoint: CheckpointCursor): boolean {
    const { boot, seq, scope } = checkpoint;
    const { boot: known, committedCursor, resyncGeneration, pending, unknownSinks } = this.#consumer.diagnostics();
    if (scope !== this.scope || boot === '' || !isWhole(seq)) return false;
    if (known === null) {
      if (pending > 0 || unknownSinks.length > 0) return false;
      this.#consumer.close();
      this.#consumer = this.#createConsumer(checkpoint);
      void this.#consumer.acceptFrame({ event: 'checkpoint', data: { baseline: true, boot, seq } });
    } else {
      const cursor = Math.max(seq, committedCursor);
      this.#consumer.acknowledgeResync({ generation: resyncGeneration, boot, cursor, complete: true });
    }
    const now = this.#consumer.status();
    return now.boot === boot && now.committedCursor >= seq && !now.degraded;
  }

  close(): void {
    this.#consumer.close();
  }

  #createConsumer(checkpoint?: CheckpointCursor): EventConsumer {
    const consumer = createEventConsumer({
      ...this.#options,
      onResync: (request) => {
        this.#lastRecovery = request;
        const { reason, boot, baselineSequence, committedCursor, generation, unknownSinks } = request;
        const isUntouched = committedCursor === 0 && unknownSinks.length === 0 && consumer.status().pending === 0;
        if (!isUntouched || reason !== 'baseline' || boot !== checkpoint?.boot || baselineSequence !== checkpoint.seq) {
          return this.#options.onResync(request);
        }
        return consumer.acknowledgeResync({ generation, boot, cursor: checkpoint.seq, complete: true });
      },
    });
    return consumer;
  }
}
