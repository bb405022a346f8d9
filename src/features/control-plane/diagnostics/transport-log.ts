// The short history of the link to the computer. It outlives restarts, folds bursts into one line and never disturbs who writes.
import type { Clock } from '../../../../lib/clock';
import { capText } from '../../../../lib/cut-text';
import { MAX_TRANSPORT_EVENTS } from './model/transport-event';
import type { TransportEvent, TransportEventKind } from './model/transport-event';

const MERGE_WITHIN_MS = 5000;
const SAVE_AFTER_MS = 2000;
/** Pages of mini apps may say anything. */
const LONGEST_DETAIL = 500;

export type LogTransportEvent = (kind: TransportEventKind, detail: string, ok?: boolean | null) => void;

export interface TransportLog {
  readonly logTransportEvent: LogTransportEvent;
  /** Newest first. */
  getTransportEvents(): readonly TransportEvent[];
  /** Merges the saved history in, once; nothing is saved before that. */
  hydrateTransportLog(): Promise<void>;
}

interface TransportLogDeps {
  readonly clock: Clock;
  readonly load: () => Promise<readonly TransportEvent[]>;
  readonly save: (events: readonly TransportEvent[]) => Promise<void>;
}

export function createTransportLog({ clock, load, save }: TransportLogDeps): TransportLog {
  let events: readonly TransportEvent[] = [];
  let hydration: Promise<void> | undefined;
  let hydrated = false;
  let saving = false;

  const saveSoon = () => {
    if (saving) return;
    saving = true;
    clock.schedule(() => {
      saving = false;
      if (hydrated) void save(events).catch(() => undefined);
    }, SAVE_AFTER_MS);
  };

  const hydrate = async () => {
    const stored = await load();
    const hasNews = events.length > 0;
    events = [...events, ...stored].sort((a, b) => b.at - a.at).slice(0, MAX_TRANSPORT_EVENTS);
    hydrated = true;
    if (hasNews) saveSoon();
  };

  return {
    logTransportEvent(kind, told, ok = null) {
      const at = clock.wall();
      const detail = capText(told, LONGEST_DETAIL);
      const [newest, ...older] = events;
      const repeats = newest?.kind === kind && newest.detail === detail && newest.ok === ok && at - newest.at <= MERGE_WITHIN_MS;
      events = repeats
        ? [{ ...newest, at, count: (newest.count ?? 1) + 1 }, ...older]
        : [{ at, kind, ok, detail }, ...events.slice(0, MAX_TRANSPORT_EVENTS - 1)];
      saveSoon();
    },
    getTransportEvents: () => events,
    hydrateTransportLog: () => (hydration ??= hydrate()),
  };
}
