// Whether a key still opens its door: the account's token at the cloud, a ticket at home. Keys expire without a word, and a write that
// was refused does not go out again. So where this cannot tell, a small question goes ahead of the write.
import { MINUTE, momentOf, msSince, type Clock, type Moment } from '../../../../lib/clock';

export interface Admissions {
  /** An answer has come with this key. */
  note(key: string): void;
  /** A new key, and for how long it is good. */
  lasts(key: string, ms: number): void;
  /** When that is over, by the phone's clock; undefined where nobody has said so. */
  endOf(key: string): number | undefined;
  /** It was taken a moment ago, and has not run out since. */
  isSure(key: string): boolean;
  /** It has run out, or could on the way of what goes out now. */
  isEnding(key: string): boolean;
}

interface Key {
  readonly takenAt: Moment;
  readonly givenAt: Moment;
  /** Counted from there. */
  readonly lastsMs: number;
}

/** Whatever goes out arrives sooner, or is given up. */
const TRAVEL_MS = 5000;
/** A phone uses one of each kind. Late answers may still speak of those before them. */
const MAX_KEYS = 8;

export function createAdmissions(clock: Clock): Admissions {
  const begun = momentOf(clock);
  /** The one that was heard of last stands last. A key that is not here counts as taken when the connection began. */
  const keys = new Map<string, Key>();
  const find = (key: string): Key => keys.get(key) ?? { takenAt: begun, givenAt: begun, lastsMs: Infinity };
  const keep = (key: string, news: Partial<Key>) => {
    const next = { ...find(key), takenAt: momentOf(clock), ...news };
    keys.delete(key);
    keys.set(key, next);
    for (const old of keys.keys()) if (keys.size > MAX_KEYS) keys.delete(old);
  };

  const leftMs = ({ givenAt, lastsMs }: Key) => lastsMs - msSince(clock, givenAt);
  const isEnding = (key: string) => leftMs(find(key)) < TRAVEL_MS;

  return {
    note(key) {
      keep(key, {});
    },
    lasts(key, lastsMs) {
      keep(key, { givenAt: momentOf(clock), lastsMs });
    },
    endOf(key) {
      const left = leftMs(find(key));
      return left === Infinity ? undefined : clock.wall() + left;
    },
    isSure: (key) => msSince(clock, find(key).takenAt) < MINUTE && !isEnding(key),
    isEnding,
  };
}
