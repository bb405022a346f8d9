// One event of the engine as it travels, and the one rule that finds its number in the stream.
import { isWhole } from '../../../../../lib/json';
import type { JsonRecord } from '../../../../../lib/json';

export interface RealtimeFrame {
  /** "message" for events, "ping" for signs of life, "checkpoint" for a baseline that the app made itself. */
  readonly event: string;
  /** The text of an envelope; frames that the app makes may carry the envelope itself. */
  readonly data: string | object;
  readonly id?: string;
  readonly retryMs?: number;
}

/** What a frame carries. Nothing of it is checked but that it is an object. */
export interface EngineEnvelope extends JsonRecord {
  readonly type?: unknown;
  readonly sessionId?: unknown;
  readonly data?: unknown;
  /** Counts up within one run of the engine. */
  readonly seq?: unknown;
  readonly ts?: unknown;
  readonly workspace?: unknown;
  /** Announces the engine's run and how far its events have come. */
  readonly baseline?: unknown;
  readonly boot?: unknown;
}

/** From where a new connection goes on. */
export interface ResumePoint {
  readonly boot: string;
  readonly lastSeq: number;
}

/** The value itself when it is an event of the engine. */
export function asEngineEnvelope(value: unknown): EngineEnvelope | null {
  const isEvent = typeof value === 'object' && value !== null && ['data', 'sessionId', 'workspace'].some((name) => name in value);
  return isEvent ? (value as EngineEnvelope) : null;
}

/** A frame's number; undefined for one that has none. */
export function sequenceOf(envelope: EngineEnvelope, id: string | undefined): number | undefined {
  if (isWhole(envelope.seq)) return envelope.seq;
  // A stream repeats its last id: a queue that was sent out of order would seem to be an event of the past.
  if (envelope.type === 'queue.snapshot' && !('seq' in envelope)) return undefined;
  return sequenceOfId(id);
}

export function sequenceOfId(id: string | undefined): number | undefined {
  const seq = id !== undefined && /^\d+$/.test(id) ? Number(id) : undefined;
  return isWhole(seq) ? seq : undefined;
}

export const isHeartbeat = (event: string, { type }: EngineEnvelope) => event === 'ping' || type === 'server.heartbeat';
