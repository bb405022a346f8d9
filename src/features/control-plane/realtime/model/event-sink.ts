import type { EngineEnvelope, RealtimeFrame } from './realtime-frame';

/** A frame whose envelope has been read. */
export interface EventFrame extends RealtimeFrame {
  readonly data: EngineEnvelope;
}

/** Tells one admission of a frame from every other. */
export interface FrameIdentity {
  readonly scope: string;
  /** The engine's run; null before it is known. */
  readonly boot: string | null;
  readonly seq?: number;
  readonly connectionGeneration: number;
  readonly ordinal: number;
  /** Whether the frame's effects still count: ask it after every wait. */
  readonly isWanted: () => boolean;
}

/** One effect of a frame. */
export interface EventSink {
  readonly id: string;
  /** Running it twice does no harm. */
  readonly idempotent: boolean;
  /** Fails by throwing or rejecting: then nobody knows whether the effect happened. */
  apply(frame: EventFrame, identity: FrameIdentity): unknown;
}

/** The effects of each frame, or one list for all. */
export type EventSinks = readonly EventSink[] | ((frame: EventFrame) => readonly EventSink[]);

/** Finds the effects of a frame; undefined when it has none that can be told apart. */
export function sinkSelection(sinks: EventSinks): (frame: EventFrame) => readonly EventSink[] | undefined {
  if (typeof sinks === 'function')
    return (frame) => {
      try {
        const selected = sinks(frame);
        return areSinks(selected) ? selected : undefined;
      } catch {
        return undefined;
      }
    };
  if (sinks.length === 0) throw new TypeError('Static event sinks are required');
  if (!areSinks(sinks)) throw new TypeError('Unique event sinks are required');
  return () => sinks;
}

const areSinks = (sinks: unknown): sinks is readonly EventSink[] =>
  Array.isArray(sinks) && sinks.every(isSink) && new Set(sinks.map(({ id }) => id)).size === sinks.length;

function isSink(sink: EventSink | null | undefined): sink is EventSink {
  return typeof sink?.id === 'string' && sink.id !== '' && typeof sink.idempotent === 'boolean' && typeof sink.apply === 'function';
}
