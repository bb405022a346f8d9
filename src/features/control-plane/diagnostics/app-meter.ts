// Counts what mini apps cost the phone, since the app was started: their questions, what their pages keep, and the files they read.
import type { Clock } from '../../../../lib/clock';
import { fieldsOf, isWhole } from '../../../../lib/json';
import type { Served } from '../../../platform/sites/port';

interface AskedByApp {
  readonly calls: number;
  readonly errors: number;
  readonly totalMs: number;
}

const CACHE_COUNTS = ['hit', 'miss', 'staleServe', 'loaderFail', 'loaderCalls'] as const;
type ScStats = Readonly<Record<(typeof CACHE_COUNTS)[number], number>>;

export interface AppUse {
  readonly asked?: AskedByApp;
  /** As its page has told last. */
  readonly cache?: ScStats;
}

export function createAppMeter(clock: Pick<Clock, 'monotonic'>) {
  // Ids of apps come from outside.
  const apps = new Map<string, AppUse>();
  const media = { requests: 0, bytes: 0, fetches: 0, pending: 0 };
  const note = (id: string, use: AppUse) => apps.set(id, { ...apps.get(id), ...use });

  return {
    /** Begins to count a question; the result ends it. */
    noteAppCall(id: string): (isWell: boolean) => void {
      const started = clock.monotonic();
      return (isWell) => {
        const { calls, errors, totalMs } = apps.get(id)?.asked ?? { calls: 0, errors: 0, totalMs: 0 };
        note(id, { asked: { calls: calls + 1, errors: errors + Number(!isWell), totalMs: totalMs + clock.monotonic() - started } });
      };
    },
    noteAppCache(id: string, stats: unknown): void {
      const told = fieldsOf(stats);
      const counts = CACHE_COUNTS.map((name) => [name, isWhole(told[name]) ? told[name] : 0] as const);
      note(id, { cache: Object.fromEntries(counts) as ScStats });
    },
    /** The same file, with what is read of it counted. */
    countMedia(file: Served): Served {
      media.requests++;
      return {
        ...file,
        async bytes(offset, length) {
          media.fetches++;
          media.pending++;
          try {
            const bytes = await file.bytes(offset, length);
            media.bytes += bytes.length;
            return bytes;
          } finally {
            media.pending--;
          }
        },
      };
    },
    appUse: (): ReadonlyMap<string, AppUse> => new Map(apps),
    mediaUse: () => ({ ...media }),
  };
}
