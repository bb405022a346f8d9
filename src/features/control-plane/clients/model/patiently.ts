// A long answer over a slow line gets more than the usual time, but only on the second try: so an answer that was lost costs no more
// waiting than any other.
import { messageOf } from '../../../../../lib/coded-error';

const LONG_MS = 25_000;

/** Asks without a limit of its own, and after a timeout once more with a longer one. */
export const patiently = <Answer>(ask: (limitMs?: number) => Promise<Answer>): Promise<Answer> =>
  ask().catch((error: unknown) => {
    if (messageOf(error) !== 'request_timeout') throw error;
    return ask(LONG_MS);
  });
