import { useEffect, useEffectEvent } from 'react';
import { isRefusal } from '../../../lib/write-or-find';
import { isInReach } from '../../features/control-plane/connection/model/how-connected';
import { clock } from '../../platform/clock';
import { useRead } from '../page-work/use-read';
import { useOrvoStore, useCore } from '../shell/app-core';
import { chosenComputerOf } from '../shell/chosen-computer';
import { useFocusedForeground } from '../shell/use-focused-foreground';

const FRESH_MS = 60_000;

interface Listed<Entry> {
  readonly entries: readonly Entry[];
  readonly readAt: number;
  /** Of the computer's providers, at that time. */
  readonly version: string;
}

export interface ProviderList<Entry> {
  /** Null until they have been read once. They stay while they are read anew. */
  readonly entries: readonly Entry[] | null;
  readonly error: unknown;
  readonly reading: boolean;
  /** The computer is away: nothing can be read. */
  readonly isAway: boolean;
  again(): Promise<void>;
  /** Asks the computer, and shows nothing of it. */
  look(): Promise<readonly Entry[]>;
  /** Takes in what the computer has answered to a change. */
  take(entries: readonly Entry[]): void;
  /**
   * Does something to the list on the computer and reads it anew, also when nobody knows what became of it. Only a refusal leaves it as
   * it was.
   */
  after(change: () => Promise<unknown>): Promise<void>;
}

/** What the computer has at one of its providers: read when it is opened, at most a minute old. */
export function useProviderList<Entry>(read: () => Promise<readonly Entry[]>, open: boolean): ProviderList<Entry> {
  const { store } = useCore();
  const owner = useOrvoStore(chosenComputerOf);
  const isConnected = useOrvoStore(isInReach);
  const wanted = useFocusedForeground() && open && isConnected;
  const version = useOrvoStore(({ catalogContents }) => catalogContents?.contentHead.providers ?? '');
  const list = (entries: readonly Entry[]): Listed<Entry> => ({ entries, readAt: clock.wall(), version });
  const { data, error, loading, again, change } = useRead<Listed<Entry>>(async (_signal, shown) => {
    const isFresh = shown !== null && shown.version === version && clock.wall() - shown.readAt < FRESH_MS;
    return isFresh ? shown : list(await read());
  }, wanted);
  const follow = useEffectEvent(() => {
    if (wanted) void again();
  });
  useEffect(() => {
    follow();
  }, [version]);

  const readAnew = async () => {
    // By now another computer may have been chosen.
    if (chosenComputerOf(store.getState()) !== owner) return;
    change((now) => now.data && { ...now.data, readAt: 0 });
    await again();
  };
  return {
    entries: data?.entries ?? null,
    error,
    reading: loading,
    isAway: !isConnected,
    again,
    look: read,
    take(entries) {
      change(() => list(entries));
    },
    async after(work) {
      try {
        await work();
      } catch (failure) {
        if (!isRefusal(failure)) await readAnew();
        throw failure;
      }
      await readAnew();
    },
  };
}
