// Whether one follows the newest end. Only the reader lets it go: by moving up, or by opening something. He has it again when he
// comes back to it, or rests near it.
import { createListeners, type Listeners } from '../../../../lib/listeners';
import type { ScrollPlace } from './held-scroll';

/** Whoever rests within so many points of it follows. */
const NEAR = 80;

export interface NewestEnd {
  /** Both hold from the very moment, before anything is drawn anew. */
  readonly isFollowed: () => boolean;
  readonly isInSight: () => boolean;
  readonly changed: Listeners<void>;
  /** Somebody has moved the list, or something in it has another size. */
  moved(place: Pick<ScrollPlace, 'above' | 'below'>, byReader: boolean): void;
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
  /** Near the end, and about to follow it. */
  let rest: { readonly byReader: boolean; readonly cancel: () => void } | undefined;
  const changed = createListeners<void>();

  const set = (next: boolean) => {
    rest?.cancel();
    rest = undefined;
    follows = next;
    changed.tell();
  };
  return {
    isFollowed: () => follows,
    isInSight: () => follows || rest?.byReader === true || place.below <= NEAR,
    changed,
    moved({ above, below }, byReader) {
      const isUp = above < place.above;
      place = { above, below };
      if (follows && !(byReader && isUp)) return;
      // What comes while he rests does not take the end away from him.
      if (!byReader && rest?.byReader === true) return;
      set(byReader && below < 1);
      if (follows || below > NEAR) return;
      const cancel = atRest(() => {
        set(true);
        if (place.below > below + 1) catchUp();
      });
      rest = { byReader, cancel };
    },
    follow() {
      set(true);
    },
    letGo() {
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
