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
  const [failure, setFailure] = useState<{ readonly shown: Pages; readonly error: unknown } | null>(null);

  const refresh = async () => {
    setFailure(null);
    await press('refresh', held.again, { takesOver: true });
  };
  const more = async () => {
    const { data: shown, loading } = held;
    if (shown === null || loading || busy !== null) return;
    setFailure(null);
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
        failed(error) {
          setFailure({ shown, error });
        },
      },
    );
  };
  return {
    busy,
    /** Why no further page could be read, until the list is read anew. `held` tells why there is no first one. */
    error: failure !== null && failure.shown === held.data ? failure.error : null,
    refresh,
    more,
    /** Does again what has failed. */
    retry: () => (held.error === null ? more() : refresh()),
  };
}
