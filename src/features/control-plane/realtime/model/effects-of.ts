// What an event leads to, in this order, before the cursor may pass it. Whatever only tells somebody is no part of it: a tone that
// fails must not hold up the events behind it.
import { asEngineEnvelope, type EngineEnvelope } from './realtime-frame';

export type EventEffect =
  /** The app knows it. */
  | 'state'
  /** A restart of the app knows it, too. */
  | 'facts'
  /** Prompts that the computer has are let go. */
  | 'outbox'
  /** Nothing is left of a deleted session. */
  | 'deleted-copy';

/** Text comes in many small pieces. Nothing follows from one, and none is kept by itself: a copy of the whole session is. */
export const isPieceOfText = (type: unknown) => type === 'message.delta' || type === 'session.view.delta';

/** Only the first must not happen twice. `isModern`: the computer speaks the newer protocol, whose state is kept on the phone. */
export function effectsOf(event: EngineEnvelope, isModern: boolean): readonly EventEffect[] {
  if (asEngineEnvelope(event) === null) return [];
  const { type, sessionId } = event;
  if (isPieceOfText(type)) return ['state'];
  const isKept = isModern && type !== 'mobile.sync.cut' && !(type === 'queue.snapshot' && !Object.hasOwn(event, 'seq'));
  return [
    'state',
    ...(isKept ? (['facts'] as const) : []),
    ...(typeof sessionId === 'string' ? (['outbox'] as const) : []),
    ...(type === 'session.deleted' ? (['deleted-copy'] as const) : []),
  ];
}
