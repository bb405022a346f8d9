// Writes what other people read, once, however often it is pressed and whatever becomes of the answer, the page or the app.
//
//   a new text ──▶ remembered as a try ──▶ arrived, or refused ──▶ forgotten
//                        └──nobody knows──▶ pressed again: looked for where it went, and written only if it is not there
import { startJob } from '../../../lib/job';
import { lastingRead } from '../../../lib/lasting-read';
import { createSingleFlight } from '../../../lib/single-flight';
import { type Find, isRefusal, lookFor } from '../../../lib/write-or-find';

/** For as long as nobody knows how it has ended. */
export interface Attempt {
  readonly text: string;
  /** How it went. */
  readonly way: string;
  /** By it the other side may tell that it comes again. */
  readonly key: string;
  /** What had been there before with the very same words. */
  readonly before: readonly string[];
}

export interface LastTry {
  get(): Attempt | null;
  /** Settles when it is kept. Fails when it cannot be: then nothing may go out, since after an end of the app nobody would know of it. */
  set(attempt: Attempt | null): Promise<void>;
}

export function rememberTry(): LastTry {
  let last: Attempt | null = null;
  return {
    get: () => last,
    set(attempt) {
      last = attempt;
      return Promise.resolve();
    },
  };
}

interface Work<Done> {
  readonly way: string;
  /** The ids of what is there with the very same words. */
  readonly known: () => Promise<readonly string[]>;
  /** Looks where a try went, which may be another way. */
  readonly find: (attempt: Attempt) => Promise<Done | undefined>;
  readonly write: (attempt: Attempt, find: Find<Done>) => Promise<Done>;
}

export interface Writer {
  readonly makeKey: () => string;
  readonly lastTry: LastTry;
  /** Whether the user is still signed in: nothing of theirs goes out in another's name. */
  readonly isHere: () => boolean;
}

export function createWriteOnce<Done>({ makeKey, lastTry, isHere }: Writer) {
  /** Whoever presses again meanwhile, as after a look at another page, waits for the same one. */
  const flights = createSingleFlight<string>();
  const begin = async (text: string, { way, known, find, write }: Work<Done>): Promise<Done> => {
    const { take } = startJob(isHere, 'writer_left');
    const last = lastTry.get();
    const isAgain = last?.text === text;
    const there = isAgain ? take(await lookFor(() => find(last))) : undefined;
    if (there !== undefined) {
      await lastTry.set(null);
      return there;
    }
    const attempt =
      isAgain && last.way === way ? last : { text, way, key: makeKey(), before: take(await lastingRead(known, () => !isHere())) };
    take(await lastTry.set(attempt));
    const forget = async () => {
      if (lastTry.get() === attempt) await lastTry.set(null);
    };
    try {
      const done = await write(attempt, async () => take(await find(attempt)));
      await forget();
      return done;
    } catch (error) {
      if (isRefusal(error)) await forget();
      throw error;
    }
  };
  return (text: string, work: Work<Done>) => flights.join(`${work.way} ${text}`, () => begin(text, work));
}
