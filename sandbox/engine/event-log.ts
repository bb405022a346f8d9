// The engine's events in one numbered order, from the start of the program. Old ones are forgotten.
import type { JsonRecord } from '../../lib/json';

export interface EngineEvent {
  readonly type: string;
  readonly data: JsonRecord;
  /** Absent for events that concern every client; else only for those that follow views, or single messages. */
  readonly only?: 'views' | 'messages';
}

export interface LoggedEvent extends EngineEvent {
  readonly seq: number;
  readonly ts: number;
  readonly sessionId?: string;
}

export interface EventLog {
  /** Names the run of the program; numbers are comparable within one only. */
  readonly boot: string;
  readonly head: number;
  append(event: EngineEvent, sessionId?: string): number;
  /** Everything after `seq`; undefined when that reaches back too far. */
  after(seq: number): readonly LoggedEvent[] | undefined;
  /** Settles with the next event, or when the log ends. */
  changed(signal: AbortSignal): Promise<void>;
  /** The program has ended: no reader waits any longer. */
  readonly ended: boolean;
  end(): void;
}

export function createEventLog(boot: string, now: () => number, keep = 5000): EventLog {
  const events: LoggedEvent[] = [];
  const waiting = new Set<() => void>();
  let head = 0;
  let ended = false;
  const wake = () => {
    for (const resolve of waiting) resolve();
    waiting.clear();
  };
  return {
    boot,
    get head() {
      return head;
    },
    get ended() {
      return ended;
    },
    append(event, sessionId) {
      head++;
      events.push({ ...event, seq: head, ts: now(), ...(sessionId === undefined ? {} : { sessionId }) });
      if (events.length > keep) events.shift();
      wake();
      return head;
    },
    after: (seq) => (seq < head - events.length ? undefined : events.slice(events.length - Math.max(0, head - seq))),
    changed: (signal) =>
      new Promise((resolve) => {
        const done = () => {
          waiting.delete(done);
          signal.removeEventListener('abort', done);
          resolve();
        };
        if (ended || signal.aborted) resolve();
        else {
          waiting.add(done);
          signal.addEventListener('abort', done, { once: true });
        }
      }),
    end() {
      ended = true;
      wake();
    },
  };
}
