// The frames that a data channel cannot take at once. Urgent ones go first, large transfers still get their turn,
// and the channel's own buffer stays small, so that what waits can still be overtaken.
import type { Clock } from '../../lib/clock';
import { codedError } from '../../lib/coded-error';
import { utf8ByteLength } from '../../lib/utf8';
import type { SendPriority } from './dc-send-priority';

interface SendChannel {
  readonly readyState: string;
  readonly bufferedAmount?: number;
  send(text: string): void;
}

export const DC_SEND_LIMITS = {
  /** UTF-8 bytes that may wait in all, and under one request. */
  bytes: 8_388_608,
  requestBytes: 4_194_304,
  /** From this much in the channel's own buffer on, frames wait here. */
  highWater: 262_144,
};

const CLASSES = ['control', 'interactive', 'bulk'] as const;
const FRAMES_PER_PASS = 12;
/** Per pass, and between two bulk frames. */
const URGENT_FRAMES = 4;
const FULL_CHANNEL_PAUSE_MS = 10;

interface Entry {
  readonly id: string;
  readonly json: string;
  readonly bytes: number;
}

const none = () => ({ control: 0, interactive: 0, bulk: 0 });

export class DcPriorityQueue {
  readonly #channel: SendChannel;
  readonly #failed: () => void;
  readonly #schedule: Clock['schedule'];
  readonly #limits: typeof DC_SEND_LIMITS;
  #waiting: Record<SendPriority, Entry[]> = { control: [], interactive: [], bulk: [] };
  readonly #requestBytes = new Map<string, number>();
  #queuedBytes = 0;
  /** What went out since the last bulk frame. */
  #sinceBulk = none();
  #cancelDrain: (() => void) | undefined;
  #closed = false;

  /** `failed` is told once when the channel is lost; the queue has closed itself by then. */
  constructor(channel: SendChannel, failed: () => void, schedule: Clock['schedule'], limits: Partial<typeof DC_SEND_LIMITS> = {}) {
    this.#channel = channel;
    this.#failed = failed;
    this.#schedule = schedule;
    this.#limits = { ...DC_SEND_LIMITS, ...limits };
  }

  get bytes(): number {
    return this.#queuedBytes;
  }

  get pending(): number {
    return CLASSES.reduce((sum, name) => sum + this.#waiting[name].length, 0);
  }

  enqueue(id: string, json: string, priority: SendPriority): void {
    this.#waiting[priority].push(this.#admit(id, json, priority));
    this.#scheduleDrain(0);
  }

  /** Before everything else of its class. */
  enqueueFirst(id: string, json: string, priority: SendPriority): void {
    this.#waiting[priority].unshift(this.#admit(id, json, priority));
    this.#scheduleDrain(0);
  }

  /** Takes back every waiting frame of a request; answers how many bytes that were. */
  cancel(id: string): number {
    const removed = this.#requestBytes.get(id) ?? 0;
    this.#requestBytes.delete(id);
    for (const name of CLASSES) this.#waiting[name] = this.#waiting[name].filter((entry) => entry.id !== id);
    this.#queuedBytes -= removed;
    if (this.pending === 0) {
      this.#stopDrain();
      this.#sinceBulk = none();
    }
    return removed;
  }

  close(): void {
    this.#closed = true;
    this.#stopDrain();
    this.#waiting = { control: [], interactive: [], bulk: [] };
    this.#requestBytes.clear();
    this.#queuedBytes = 0;
  }

  flushNow(): void {
    this.#stopDrain();
    this.#drain();
  }

  #admit(id: string, json: string, priority: SendPriority): Entry {
    if (this.#closed) throw codedError('rtc_send_queue_closed');
    const bytes = utf8ByteLength(json);
    const ofRequest = (this.#requestBytes.get(id) ?? 0) + bytes;
    if (this.#queuedBytes + bytes > this.#limits.bytes) throw codedError('rtc_send_queue_full');
    if (ofRequest > this.#limits.requestBytes) throw codedError('rtc_send_queue_request_full');
    if (priority === 'bulk' && this.#waiting.bulk.length === 0) this.#sinceBulk = none();
    this.#queuedBytes += bytes;
    this.#requestBytes.set(id, ofRequest);
    return { id, json, bytes };
  }

  #scheduleDrain(ms: number): void {
    if (this.#cancelDrain !== undefined || this.#closed || this.pending === 0) return;
    this.#cancelDrain = this.#schedule(() => {
      this.#cancelDrain = undefined;
      this.#drain();
    }, ms);
  }

  #stopDrain(): void {
    this.#cancelDrain?.();
    this.#cancelDrain = undefined;
  }

  #isOpen(): boolean {
    return this.#channel.readyState === 'open';
  }

  #isFull(): boolean {
    return (this.#channel.bufferedAmount ?? 0) >= this.#limits.highWater;
  }

  /** The class whose turn it is, given what the present pass has sent. */
  #pick(sent: Readonly<Record<SendPriority, number>>): SendPriority | undefined {
    const urgent = (['control', 'interactive'] as const).filter((name) => this.#waiting[name].length > 0 && sent[name] < URGENT_FRAMES);
    if (this.#waiting.bulk.length === 0) return urgent[0];
    const { control, interactive } = this.#sinceBulk;
    if (control + interactive >= 2 * URGENT_FRAMES) return 'bulk';
    return urgent.find((name) => this.#sinceBulk[name] < URGENT_FRAMES) ?? urgent[0] ?? 'bulk';
  }

  #drain(): void {
    if (this.#closed) return;
    if (!this.#isOpen()) {
      this.#giveUp();
      return;
    }
    const sent = none();
    try {
      for (let frames = 0; frames < FRAMES_PER_PASS && !this.#isFull(); frames++) {
        const priority = this.#pick(sent);
        if (priority === undefined) break;
        this.#sendNext(priority);
        sent[priority]++;
      }
    } catch {
      this.#giveUp();
      return;
    }
    if (this.pending === 0) this.#sinceBulk = none();
    if (this.#isOpen()) this.#scheduleDrain(this.#isFull() ? FULL_CHANNEL_PAUSE_MS : 0);
    else this.#giveUp();
  }

  #sendNext(priority: SendPriority): void {
    const entry = this.#waiting[priority].shift();
    if (entry === undefined) return;
    const left = (this.#requestBytes.get(entry.id) ?? 0) - entry.bytes;
    this.#queuedBytes -= entry.bytes;
    if (left > 0) this.#requestBytes.set(entry.id, left);
    else this.#requestBytes.delete(entry.id);
    this.#channel.send(entry.json);
    if (priority === 'bulk') this.#sinceBulk = none();
    else this.#sinceBulk[priority]++;
  }

  #giveUp(): void {
    this.close();
    this.#failed();
  }
}
