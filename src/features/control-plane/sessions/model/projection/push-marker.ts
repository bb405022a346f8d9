// Puts markers into a projection.
import { setEntry } from '../../../../../../lib/growing-map';
import { type ErrorMarker, isPhoneModelChange, type Marker, repeatsChange } from './marker';
import type { SessionProjection } from './session-projection';
import { placeBeforeLater, type Timeline, type TimelineEntry } from './timeline';
import { replaceAt } from './upsert-message';

const timelineEntry = ({ id, ts }: Marker): TimelineEntry => ({ type: 'marker', id, ts });

/** An id that no marker has; read it before the marker is pushed. Markers that came out of a cache are not counted in `markerSeq`. */
export function nextMarkerId({ markerSeq, markers }: SessionProjection, prefix: string): string {
  let number = markerSeq + 1;
  while (markers.has(`${prefix}_${number}`)) number++;
  return `${prefix}_${number}`;
}

/** At the end of the timeline, or in the place of the marker that has the same id. */
export function pushMarker(projection: SessionProjection, marker: Marker): SessionProjection {
  const markers = setEntry(projection.markers, marker.id, marker);
  if (projection.markers.has(marker.id)) return { ...projection, markers };
  return { ...projection, markers, markerSeq: projection.markerSeq + 1, timeline: [...projection.timeline, timelineEntry(marker)] };
}

/** Whether a message closes the turn in which an error may have been reported already. */
function isSettled({ messages, streaming }: SessionProjection, id: string): boolean {
  const message = messages.get(id);
  if (message?.role === 'user') return message.queued !== true;
  return message?.role === 'assistant' && !streaming.has(id) && message.finishReason !== 'error' && message.parts.length > 0;
}

/** One turn has one error: a later report takes the place of the earlier one. */
export function upsertTurnErrorMarker(projection: SessionProjection, marker: ErrorMarker): SessionProjection {
  const { markers, timeline } = projection;
  if (markers.has(marker.id)) return pushMarker(projection, marker);
  for (const [at, { type, id }] of [...timeline.entries()].reverse()) {
    if (type === 'message' && isSettled(projection, id)) break;
    if (type !== 'marker' || markers.get(id)?.kind !== 'error') continue;
    const kept = new Map(markers);
    kept.delete(id);
    return { ...projection, markers: kept.set(marker.id, marker), timeline: replaceAt(timeline, at, timelineEntry(marker)) };
  }
  return pushMarker(projection, marker);
}

/** Each change of the model that was made on this phone shows once: the engine's copies of it go. */
export function reconcileManualConfigurationMarkers(projection: SessionProjection): SessionProjection {
  const changes = [...projection.markers.values()].filter(isPhoneModelChange);
  if (changes.length === 0) return projection;
  const ids = new Set(changes.map(({ id }) => id));
  const copies = new Set([...projection.markers.values()].filter((marker) => repeatsChange(marker, ids)).map(({ id }) => id));
  const placed = new Set(projection.timeline.map(({ id }) => id));
  const missing = changes.filter(({ id }) => !placed.has(id));
  if (copies.size === 0 && missing.length === 0) return projection;
  return {
    ...projection,
    markers: new Map([...projection.markers].filter(([id]) => !copies.has(id))),
    timeline: missing.reduce<Timeline>(
      (timeline, marker) => placeBeforeLater(timeline, timelineEntry(marker)),
      projection.timeline.filter(({ id }) => !copies.has(id)),
    ),
  };
}
