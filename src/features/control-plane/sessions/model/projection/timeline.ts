// The order in which a session's messages and markers show, and the two rules that place something into it by its time.

export interface TimelineEntry {
  readonly type: 'message' | 'marker';
  /** Of a message, of a marker, or "opt_" and the local id of a bubble that has a place of its own. */
  readonly id: string;
  readonly ts: number;
}

export type Timeline = readonly TimelineEntry[];

export const bubbleEntryId = (localId: string) => `opt_${localId}`;

/** By the engine's clock, which bubbles do not know. */
export const newestTime = (timeline: Timeline): number | undefined => timeline.findLast(({ id }) => !id.startsWith(bubbleEntryId('')))?.ts;
/** The same of the oldest entry; Infinity without any. */
export const oldestTime = (timeline: Timeline): number => timeline.find(({ id }) => !id.startsWith(bubbleEntryId('')))?.ts ?? Infinity;

const insertAt = (timeline: Timeline, at: number, entry: TimelineEntry): Timeline => [
  ...timeline.slice(0, at),
  entry,
  ...timeline.slice(at),
];

/** Before the later entries at the end: for what arrives while a session goes on. */
export function placeFromEnd(timeline: Timeline, entry: TimelineEntry): Timeline {
  return insertAt(timeline, timeline.findLastIndex(({ ts }) => ts <= entry.ts) + 1, entry);
}

/** Before the first later entry, wherever that stands: for markers, whose messages may be out of order. */
export function placeBeforeLater(timeline: Timeline, entry: TimelineEntry): Timeline {
  const later = timeline.findIndex(({ ts }) => ts > entry.ts);
  return insertAt(timeline, later < 0 ? timeline.length : later, entry);
}

/** Every marker before the first later message, as `placeBeforeLater` would do it one after another, in a single pass. */
export function mergeMarkers(messages: Timeline, markers: readonly { readonly id: string; readonly ts: number }[]): TimelineEntry[] {
  const merged: TimelineEntry[] = [];
  let next = 0;
  for (const { id, ts } of [...markers].sort((a, b) => a.ts - b.ts)) {
    for (let entry = messages[next]; entry !== undefined && entry.ts <= ts; entry = messages[++next]) merged.push(entry);
    merged.push({ type: 'marker', id, ts });
  }
  return [...merged, ...messages.slice(next)];
}
