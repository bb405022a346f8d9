// What a part of a page has read, and the reads that may still change it.
//
// An answer may take the place of one that was asked for earlier, never of one that was asked for later.
import { abortError, isAbort } from '../../../lib/coded-error';
import { lastingRead } from '../../../lib/lasting-read';
import { createListeners } from '../../../lib/listeners';

export interface Answer<Data> {
  /** The newest answer. It stays while it is read anew, also when that fails. */
  readonly data: Data | null;
  /** Why the newest read has failed; null once a later one has not. */
  readonly error: unknown;
  readonly loading: boolean;
}

/** Whoever answers `shown` again has nothing new, and nothing is drawn. */
export type Read<Data> = (signal: AbortSignal, shown: Data | null) => Promise<Data>;

export function createReading<Data>(known: Data | null = null) {
  const changed = createListeners<void>();
  let answer: Answer<Data> = { data: known, error: null, loading: false };
  let life = new AbortController();
  let begun = 0;
  /** The read that is shown, by its number. */
  let shown = 0;
  let underWay = 0;

  const show = (next: Answer<Data>) => {
    if (next.data === answer.data && next.error === answer.error && next.loading === answer.loading) return;
    answer = next;
    changed.tell();
  };

  return {
    subscribe: changed.add,
    answer: () => answer,

    /** Never fails: the answer says so. */
    async read(read: Read<Data>): Promise<void> {
      const { signal } = life;
      const own = ++begun;
      const isOver = () => signal.aborted || own < shown;
      underWay++;
      show({ ...answer, loading: true });
      let next: Partial<Answer<Data>> = {};
      try {
        // Opening another session, among other things, ends every read: this one is still wanted.
        next = { data: await lastingRead(() => read(signal, answer.data), isOver), error: null };
      } catch (error) {
        // A cancellation is no failure, unless the page would have nothing to show.
        if (!isAbort(error) || answer.data === null) next = { error };
      }
      if (signal.aborted) return;
      underWay--;
      if (isOver()) next = {};
      else shown = own;
      show({ ...answer, ...next, loading: underWay > 0 });
    },

    /** Takes in what an action has brought: it is newer than every read under way. */
    change(update: (now: Answer<Data>) => Data | null): void {
      const data = update(answer);
      if (data === answer.data) return;
      shown = ++begun;
      show({ ...answer, data });
    },

    /** Stops what is under way. A later read begins anew. */
    end(): void {
      life.abort(abortError('request_aborted'));
      life = new AbortController();
      underWay = 0;
      answer = { ...answer, loading: false };
    },
  };
}
