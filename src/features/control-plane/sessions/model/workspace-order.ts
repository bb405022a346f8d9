// Several sources tell which workspace the computer works in: its events, its lists, the user, a saved copy. The newest is shown.
//
// Whoever reads the workspace notes the revision first. Whatever is shown meanwhile raises it, and what was read is then out of date.
// What comes from the computer's own events is also ordered by their numbers; a run of its program that was left never comes back.

/** An event of the computer's program, by the run that it belongs to. */
export interface DisplaySource {
  readonly boot: string;
  readonly seq: number;
}

export interface WorkspaceOrder {
  readonly revision: number;
  /** The newest event that was heeded. */
  readonly latest?: DisplaySource;
  /** What the shown workspace comes from; absent when it was the user or a copy. */
  readonly shown?: DisplaySource | undefined;
  readonly retired: readonly string[];
}

const MOST_RETIRED = 32;

export const isOutdated = ({ revision, latest, retired }: WorkspaceOrder, since: number | undefined, source?: DisplaySource): boolean => {
  if (since !== undefined && since !== revision) return true;
  if (source === undefined) return false;
  return retired.includes(source.boot) || (latest?.boot === source.boot && latest.seq > source.seq);
};

/** After something was shown; `changed`: it differs from what stood there. */
export function followed({ revision, latest, shown, retired }: WorkspaceOrder, changed: boolean, source?: DisplaySource): WorkspaceOrder {
  const left = latest !== undefined && source !== undefined && latest.boot !== source.boot ? [latest.boot] : [];
  const comesFrom = changed || (source !== undefined && source.boot !== shown?.boot) ? source : shown;
  const newest = source ?? latest;
  return {
    revision: revision + 1,
    ...(newest === undefined ? {} : { latest: newest }),
    shown: comesFrom,
    retired: [...retired, ...left].slice(-MOST_RETIRED),
  };
}

/** Nothing counts any more that was read for another computer. */
export const forgotten = ({ revision }: WorkspaceOrder): WorkspaceOrder => ({ revision: revision + 1, retired: [] });
