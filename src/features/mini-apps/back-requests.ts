// Going back is the page's first. It says whether it went, or wants to be left; a page that says nothing stays, but it holds nobody
// for good.
import type { Clock } from '../../../lib/clock';

const ANSWER_MS = 400;

export interface BackRequests {
  /** False while another one waits. */
  begin(): boolean;
  /** The page has answered, also late; without a number it answers whatever waits. False for another request's number. */
  answered(request?: unknown): boolean;
  cancel(): void;
}

interface BackRequestsDeps {
  readonly clock: Pick<Clock, 'schedule'>;
  readonly ask: (request: number) => void;
  /** How many requests in a row the page has not answered. */
  readonly onTimeout: (times: number) => void;
}

export function createAppBackController({ clock, ask, onTimeout }: BackRequestsDeps): BackRequests {
  let last = 0;
  let silences = 0;
  let current: { readonly number: number; isWaiting: boolean; readonly stop: () => void } | undefined;
  const cancel = () => {
    current?.stop();
    current = undefined;
    silences = 0;
  };
  return {
    begin() {
      if (current?.isWaiting === true) return false;
      const number = ++last;
      const request = {
        number,
        isWaiting: true,
        stop: clock.schedule(() => {
          request.isWaiting = false;
          onTimeout(++silences);
        }, ANSWER_MS),
      };
      current = request;
      ask(number);
      return true;
    },
    answered(request) {
      if (request !== undefined && request !== current?.number) return false;
      cancel();
      return true;
    },
    cancel,
  };
}
