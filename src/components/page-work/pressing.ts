// What a button has begun. One thing at a time: another press is left out, or takes over where the newest counts.
import { abortError } from '../../../lib/coded-error';
import { createListeners } from '../../../lib/listeners';

interface Press<Result> {
  /** Neither is called once something else has taken over, or the part has left the page. */
  readonly done?: (result: Result) => void;
  readonly failed?: (error: unknown) => void;
  readonly takesOver?: boolean;
}

export function createPressing<Name extends string>() {
  const changed = createListeners<void>();
  let busy: Name | null = null;
  let work = new AbortController();

  const show = (name: Name | null) => {
    busy = name;
    changed.tell();
  };

  return {
    subscribe: changed.add,
    busy: () => busy,

    async press<Result>(name: Name, begin: (signal: AbortSignal) => Promise<Result>, press: Press<Result> = {}): Promise<void> {
      const { done, failed, takesOver = false } = press;
      if (busy !== null && !takesOver) return;
      work.abort(abortError('request_aborted'));
      work = new AbortController();
      const { signal } = work;
      show(name);
      let tell: () => void;
      try {
        const result = await begin(signal);
        tell = () => done?.(result);
      } catch (error) {
        tell = () => failed?.(error);
      }
      if (signal.aborted) return;
      show(null);
      tell();
    },

    /** Whatever is under way is no longer wanted. */
    drop(): void {
      work.abort(abortError('request_aborted'));
      if (busy !== null) show(null);
    },
  };
}
