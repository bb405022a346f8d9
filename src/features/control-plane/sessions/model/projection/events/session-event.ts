// One event of the engine as the projector takes it, and what a handler of events looks like.
import type { JsonRecord } from '../../../../../../../lib/json';
import type { SessionProjection } from '../session-projection';

export interface SessionEvent {
  readonly type: string;
  readonly sessionId: string | undefined;
  readonly data: JsonRecord;
  /** When it happened, by the engine's clock; if it does not say so, when it arrived, by the phone's. */
  readonly ts: number;
  /** Where it belongs among messages and markers, by the engine's clock: if it does not say when it happened, below all others. */
  readonly at: number;
}

/** Answers the very same projection when the event changes nothing. */
export type EventHandler = (projection: SessionProjection, event: SessionEvent) => SessionProjection;

export type EventHandlers = Readonly<Record<string, EventHandler>>;
