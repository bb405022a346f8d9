// The page is asked first to go back: it does, or says that the app is to be left. But no page can hold its user: the app is left when the
// page does not answer in time, or when the user presses again and again.
import type { Clock } from '../../../../lib/clock';

/** With what it takes to draw the page beneath, nobody waits for more than half a second. */
const ANSWER_MS = 400;
/** This many presses within this time are meant for the app itself, whatever its page has answered. */
const HURRY = { presses: 4, ms: 2000 };

export interface BackRequests {
  press(): void;
  /** The page has answered; without a number it answers whatever waits. False for another request's number. */
  answered(request?: unknown): boolean;
  /** The app has been left. */
  end(): void;
}

interface BackRequestsDeps {
  readonly clock: Pick<Clock, 'monotonic' | 'schedule'>;
  readonly ask: (request: number) => void;
  readonly leave: (isSilent: boolean) => void;
}

export function createBackRequests({ clock, ask, leave }: BackRequestsDeps): BackRequests {
  let last = 0;
  let presses: readonly number[] = [];
  let waiting: { readonly number: number; readonly stop: () => void } | undefined;
  const settle = () => {
    waiting?.stop();
    waiting = undefined;
  };
  const end = () => {
    settle();
    presses = [];
  };
  return {
    press() {
      const now = clock.monotonic();
      presses = [...presses.filter((at) => now - at < HURRY.ms), now];
      if (presses.length === HURRY.presses) {
        end();
        leave(false);
        return;
      }
      if (waiting !== undefined) return;
      const number = ++last;
      const stop = clock.schedule(() => {
        end();
        leave(true);
      }, ANSWER_MS);
      waiting = { number, stop };
      ask(number);
    },
    answered(request) {
      if (request !== undefined && request !== waiting?.number) return false;
      settle();
      return true;
    },
    end,
  };
}
