import { useState } from 'react';
import { lastingRead } from '../../../lib/lasting-read';
import type { Answer } from './reading';
import { usePress } from './use-press';

/** The first pages, as `useRead` or `useDisplayRead` hold them. */
interface Held<Pages> extends Answer<Pages> {
  again(): Promise<unknown>;
  change(update: (now: Answer<Pages>) => Pages | null): unknown;
}

/** A list that grows by pages. To refresh it and to make it longer are one press: the newest counts. */
export function usePages<Pages>(held: Held<Pages>, lengthen: (shown: Pages) => Promise<Pages>) {
  const { busy, press } = usePress<'refresh' | 'more'>();
  const [error, setError] = useState<unknown>(null);
  return {
    busy,
    /** Why there is no further page; why there is no first one is told by `held`. */
    error,
    async refresh() {
      setError(null);
      await press('refresh', held.again, { takesOver: true });
    },
    async more() {
      const { data: shown, loading } = held;
      if (shown === null || loading || busy !== null) return;
      setError(null);
      await press(
        'more',
        (signal) =>
          lastingRead(
            () => lengthen(shown),
            () => signal.aborted,
          ),
        {
          done(longer) {
            // Read anew meanwhile, the list has another end.
            held.change((now) => (now.data === shown && !now.loading ? longer : now.data));
          },
          failed: setError,
        },
      );
    },
  };
}
