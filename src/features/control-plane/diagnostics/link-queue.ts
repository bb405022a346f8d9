// The reports that wait for the link service. They outlast the app, and so does the user's choice to report nothing.
//
// The kept text is read when it is first needed, which is after the app's start, and written whole at each change: always on top of
// what another page of the app, in the same browser, has written since.
import type { LinkRecord } from '../../../../shared/link-telemetry/link-record';
import { readLinkQueue, writeLinkQueue, type LinkQueueState } from './model/link-queue-text';

const LINK_QUEUE_MAX = 1000;
const QUARANTINE_MS = 86_400_000;

export interface LinkQueueFile {
  /** Null when there is none yet. A failure is not taken for that, or a choice to report nothing would be lost. */
  load(): string | null;
  save(text: string): void;
}

/** `isPrivate` says of a tester's label that it gives the user away. */
export function createLinkQueue(file: LinkQueueFile, isPrivate: (scenario: string) => boolean) {
  let kept: LinkQueueState | undefined;
  /** The text as it was read or written last; undefined when it could not be read. */
  let known: string | null | undefined;

  const save = (state: LinkQueueState) => {
    const text = writeLinkQueue(state);
    try {
      file.save(text);
      known = text;
    } catch {
      // The next change is written with everything before it.
    }
  };
  const isNews = () => {
    try {
      return known !== undefined && file.load() !== known;
    } catch {
      return false;
    }
  };
  const open = (): LinkQueueState => {
    if (kept !== undefined && !isNews()) return kept;
    known = file.load();
    const { state, outdated } = readLinkQueue(known);
    state.waiting = state.waiting.slice(-LINK_QUEUE_MAX);
    kept = state;
    if (removePrivateScenarios(state) || outdated) save(state);
    return state;
  };
  /** The user's word counts even when the kept text cannot be read. */
  const openAnyway = (): LinkQueueState => {
    try {
      return open();
    } catch {
      return (kept = readLinkQueue(null).state);
    }
  };
  const removePrivateScenarios = (state: LinkQueueState): boolean => {
    const { waiting } = state;
    state.waiting = waiting.map((report) => {
      if (report.record.scenario === undefined || !isPrivate(report.record.scenario)) return report;
      const { scenario: _scenario, ...record } = report.record;
      return { ...report, record };
    });
    return state.waiting.some((report, at) => report !== waiting[at]);
  };
  const change = (run: (state: LinkQueueState) => void) => {
    const state = open();
    run(state);
    save(state);
  };

  return {
    get enabled() {
      return open().enabled;
    },
    /** Without reading the kept text: a choice that is not known yet counts as on. */
    get knownOff() {
      return kept?.enabled === false;
    },
    get pausedUntil() {
      return open().pausedUntil;
    },
    get records() {
      return open().waiting.map(({ record }) => record);
    },
    get length() {
      return open().waiting.length;
    },
    /** Off also forgets what waits. Answers whether this is another choice than before, as far as that is known. */
    setEnabled(enabled: boolean): boolean {
      const state = openAnyway();
      const isNew = state.enabled !== enabled;
      state.enabled = enabled;
      if (!enabled) state.waiting = [];
      save(state);
      return isNew;
    },
    pause(until: number): void {
      change((state) => {
        state.pausedUntil = until;
      });
    },
    /** The oldest reports leave when there is no room. */
    add(record: LinkRecord, owner: string): void {
      change((state) => {
        const waiting = [...state.waiting, { record, owner }];
        state.dropped += Math.max(0, waiting.length - LINK_QUEUE_MAX);
        state.waiting = waiting.slice(-LINK_QUEUE_MAX);
      });
    },
    /** Keeps only what was made for this owner. */
    keepOnly(owner: string): void {
      if (open().waiting.some((report) => report.owner !== owner))
        change((state) => {
          state.waiting = state.waiting.filter((report) => report.owner === owner);
        });
    },
    /** Somebody else may have signed in since the labels were set. */
    removePrivateScenarios(): void {
      const state = open();
      if (removePrivateScenarios(state)) save(state);
    },
    remove(records: readonly LinkRecord[]): void {
      const ids = new Set(records.map(({ event_id: id }) => id));
      change((state) => {
        state.waiting = state.waiting.filter(({ record }) => !ids.has(record.event_id));
        for (const id of ids) state.poison.delete(id);
      });
    },
    /** Refused reports are not sent again for a day. */
    quarantine(records: readonly LinkRecord[], now: number): void {
      const { poison } = open();
      for (const { event_id: id } of records) poison.set(id, now + QUARANTINE_MS);
      for (const [id, end] of poison) if (end <= now) poison.delete(id);
      for (const id of poison.keys()) if (poison.size > LINK_QUEUE_MAX) poison.delete(id);
    },
    /** With `evenExpired` the quarantine has no end. */
    isQuarantined({ event_id: id }: LinkRecord, now: number, evenExpired: boolean): boolean {
      const { poison } = open();
      const end = poison.get(id);
      if (end === undefined) return false;
      if (evenExpired || end > now) return true;
      poison.delete(id);
      return false;
    },
  };
}
export type LinkQueue = ReturnType<typeof createLinkQueue>;
