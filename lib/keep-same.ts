/** The list of before where the new one holds the very same entries: whoever watches it sees no change. */
export const keepSame = <Entry>(before: readonly Entry[], next: readonly Entry[]): readonly Entry[] =>
  next.length === before.length && next.every((entry, at) => entry === before[at]) ? before : next;
