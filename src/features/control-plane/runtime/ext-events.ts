// What the engine tells the mini apps, for everything on the phone that listens.
import { codedError } from '../../../../lib/coded-error';

interface ExtEvent {
  readonly type: string;
  readonly data: unknown;
}

/** The version orders the events of one generation. */
export interface ExtFanIn extends ExtEvent {
  readonly version: number;
}

type ExtListener = (event: ExtFanIn) => void;

interface ExtEventsDeps {
  /** The app shell hears of an event first. */
  shell(event: ExtEvent): void;
  disposed(): boolean;
}

export function createExtEvents({ shell, disposed }: ExtEventsDeps) {
  const listeners = new Map<ExtListener, string>();
  let subscriptions = 0;
  let version = 0;
  const captureListeners = (): readonly (readonly [ExtListener, string])[] => [...listeners];

  return {
    subscribe(listener: ExtListener): () => void {
      if (disposed()) throw codedError('runtime_disposed');
      if (!listeners.has(listener)) listeners.set(listener, `ext-listener-${++subscriptions}`);
      return () => {
        listeners.delete(listener);
      };
    },
    /** Who listens now, by a lasting id: a held event goes to exactly these. */
    captureListeners,
    /** With a holder the event waits there: it is delivered once the state that belongs to it is applied. */
    publish(type: string, data: unknown, holder?: { fanIn?: ExtFanIn }) {
      if (holder === undefined) shell({ type, data });
      const event = { type, data, version: ++version };
      if (holder !== undefined) {
        holder.fanIn = event;
        return;
      }
      for (const [listener] of captureListeners()) {
        try {
          listener(event);
        } catch {
          // The others still hear of it.
        }
      }
    },
    clear() {
      listeners.clear();
    },
  };
}
