// The engine's events as one client hears them: first where the log stands, then what it missed, then everything as it happens.
import { wait, type Clock } from '../../lib/clock';
import type { JsonRecord } from '../../lib/json';
import type { MobileViewItem } from '../../shared/agent-contract/mobile-sync/view';
import type { PeerReply } from '../wire/peer';
import type { EventLog, LoggedEvent } from './event-log';
import { textOf } from './sessions/session';

/** Single events that a client is spared still move its place in the log, but not one by one. */
const CUT_MS = 1000;

interface EventStreamOptions {
  /** How long a line is silent at most. Clients give it up after some more. */
  readonly beatMs?: number;
  readonly clock: Clock;
  readonly log: EventLog;
  readonly query: URLSearchParams;
  readonly signal: AbortSignal;
  /** Runs when the client has been told where the log stands: it hears what is logged now. */
  readonly onGreeted?: () => void;
}

export function eventStream(options: EventStreamOptions): PeerReply & { readonly body: AsyncIterable<string> } {
  return { status: 200, headers: { 'content-type': 'text/event-stream; charset=utf-8' }, body: frames(options) };
}

async function* frames({ clock, beatMs = 15_000, log, query, signal, onGreeted }: EventStreamOptions): AsyncGenerator<string> {
  const profile = query.get('profile') === 'mobile-sync-v1' ? 'mobile-sync-v1' : null;
  const active = query.get('activeSessionId');
  const { boot, head } = log;
  const write = (event: string, envelope: JsonRecord) =>
    `${event === 'message' ? '' : `event: ${event}\n`}data: ${JSON.stringify(envelope)}\n\n`;
  const numbered = (seq: number, envelope: JsonRecord) => `id: ${seq}\n${write('message', { ...envelope, seq })}`;

  yield write('message', { type: 'server.connected', data: {}, baseline: true, boot, seq: head });
  yield write('ping', { type: 'server.heartbeat', baseline: true, boot, seq: head });
  onGreeted?.();

  let read = query.get('boot') === boot ? Number(query.get('lastSeq') ?? head) : head;
  let sent = read;
  let nextBeat = clock.monotonic() + beatMs;
  let nextCut = 0;
  while (!signal.aborted && !log.ended) {
    if (log.after(read) === undefined) {
      yield write('message', { type: 'stream.reset', data: { reason: 'log_trimmed' } });
      read = log.head;
      sent = read;
    }
    for (const event of log.after(read) ?? []) {
      read = event.seq;
      const envelope = heard(event, boot, profile, event.sessionId === active);
      if (envelope === undefined) continue;
      sent = event.seq;
      yield numbered(event.seq, envelope);
    }
    const now = clock.monotonic();
    if (sent < read && now >= Math.min(nextCut, nextBeat)) {
      sent = read;
      nextCut = now + CUT_MS;
      yield numbered(read, { type: 'mobile.sync.cut', data: {} });
    }
    if (now >= nextBeat) {
      nextBeat = now + beatMs;
      yield write('ping', { type: 'server.heartbeat', seq: sent, ts: clock.wall() });
    }
    if (log.head <= read) await either(log, clock, (sent < read ? Math.min(nextCut, nextBeat) : nextBeat) - now, signal);
  }
}

/** Settles with the next event, after `ms`, or when the client has gone. */
async function either(log: EventLog, clock: Clock, ms: number, signal: AbortSignal): Promise<void> {
  const over = new AbortController();
  const end = () => {
    over.abort();
  };
  signal.addEventListener('abort', end, { once: true });
  await Promise.race([log.changed(over.signal), wait(clock, ms, over.signal).catch(() => undefined)]);
  signal.removeEventListener('abort', end);
  end();
}

/** An event as this client gets it; undefined when it is spared. */
function heard(
  { type, data, sessionId, ts }: LoggedEvent,
  boot: string,
  profile: string | null,
  isActive: boolean,
): JsonRecord | undefined {
  const envelope = { type, ts, ...(sessionId === undefined ? {} : { sessionId }), data };
  if (type === 'queue.snapshot' && profile !== null) return { ...envelope, data: { ...data, profile } };
  if (!type.startsWith('session.view')) return envelope;
  if (profile === null || isActive) return { ...envelope, data: { ...data, boot } };
  if (type === 'session.view.delta') return undefined;
  const { items, busy, receipts, queue } = data;
  const preview = textOf((items as readonly MobileViewItem[]).at(-1));
  return { ...envelope, type: 'mobile.sync.invalidated', data: { busy, receipts, queue, ...(preview === '' ? {} : { preview }) } };
}
