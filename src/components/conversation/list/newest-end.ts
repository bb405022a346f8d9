// Whether the list follows its newest end. Only readers stop that: by moving up, or by opening something. It follows again when they come
// back to the end, or rest near it.
import { createListeners, type Listeners } from '../../../../lib/listeners';
import type { ScrollPlace } from './held-scroll';

/** Whoever rests within this many points of the end follows it. */
const NEAR = 80;

export interface NewestEnd {
  /** Both hold from the very moment, before anything is drawn anew. */
  readonly isFollowed: () => boolean;
  readonly isInSight: () => boolean;
  readonly changed: Listeners<void>;
  /** Somebody has moved the list, or something in it has another size. */
  moved(place: Pick<ScrollPlace, 'above' | 'below'>, byReader: boolean): void;
  /** A hand begins to move it up: what comes of that is told later. */
  touched(): void;
  follow(): void;
  letGo(): void;
  /** `catchUp` is called when something has come while the reader was resting. Ends with the result. */
  watch(catchUp: () => void): () => void;
}

/** `atRest` runs what it is given when the reader has rested for a while; its result calls that off. */
export function createNewestEnd(atRest: (run: () => void) => () => void): NewestEnd {
  let follows = true;
  let catchUp = () => undefined as void;
  let place = { above: 0, below: 0 };
  /** How far he has gone up since he had it; Infinity once that was more than a nudge. */
  let gone = 0;
  /** Near the end, and about to follow it. */
  let rest: { readonly byReader: boolean; readonly cancel: () => void } | undefined;
  const changed = createListeners<void>();

  const set = (next: boolean) => {
    rest?.cancel();
    rest = undefined;
    follows = next;
    if (next) gone = 0;
    changed.tell();
  };
  const restAt = (distance: number, byReader: boolean) => {
    const cancel = atRest(() => {
      set(true);
      if (place.below > distance + 1) catchUp();
    });
    rest = { byReader, cancel };
  };
  return {
    isFollowed: () => follows,
    isInSight: () => follows || rest?.byReader === true || place.below <= NEAR,
    changed,
    moved({ above, below }, byReader) {
      const up = byReader ? Math.max(0, place.above - above) : 0;
      place = { above, below };
      if (follows && up === 0) return;
      // What comes while he rests does not take the end away from him.
      if (!byReader && rest?.byReader === true) return;
      gone = gone + up > NEAR ? Infinity : gone + up;
      set(byReader && below < 1);
      // While he goes the end goes on as well.
      const distance = byReader ? Math.min(gone, below) : below;
      if (!follows && distance <= NEAR) restAt(distance, byReader);
    },
    touched() {
      if (!follows) return;
      set(false);
      restAt(place.below, true);
    },
    follow() {
      set(true);
    },
    letGo() {
      gone = Infinity;
      set(false);
    },
    watch(listener) {
      catchUp = listener;
      return () => {
        rest?.cancel();
      };
    },
  };
}
