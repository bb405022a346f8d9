// Lines of information that the engine adds to a session.
import { setEntry } from '../../../../../../../lib/growing-map';
import { isText, numberOr, textOr } from '../../../../../../../lib/json';
import { customNoticeMarker, manualMetaMarker, type Marker, untoldNews } from '../marker';
import { nextMarkerId, pushMarker, reconcileManualConfigurationMarkers } from '../push-marker';
import type { SessionProjection } from '../session-projection';
import { capNoticeText } from '../session-text';
import type { EventHandler, EventHandlers } from './session-event';

function noticeKeyOf(type: string, level: unknown): string {
  if (type !== 'notice') return type;
  return level === 'warning' || level === 'error' ? `notice.${level}` : 'notice.info';
}

/** Each event tells of one notice: of two that say the same, the second is news. */
function tellNotice(projection: SessionProjection, notice: Marker): SessionProjection {
  const known = untoldNews(projection.markers, notice);
  if (known === undefined) return pushMarker(projection, notice);
  return { ...projection, markers: setEntry(projection.markers, known.id, { ...known, isUntold: false }) };
}

const pushNotice: EventHandler = (projection, { type, data, at }) => {
  const { text, output, level } = data;
  const shown = textOr(text, textOr(output, '')).trim();
  if (shown === '') return projection;
  const id = nextMarkerId(projection, 'nt');
  return tellNotice(projection, { id, ts: at, kind: 'notice', text: capNoticeText(shown), noticeKey: noticeKeyOf(type, level) });
};

export const noticeEvents: EventHandlers = {
  notice: pushNotice,
  'todo.reminder': pushNotice,
  'command.output': pushNotice,

  'notice.message': (projection, { data, at }) => {
    const marker = customNoticeMarker(nextMarkerId(projection, 'nt'), at, data);
    return marker === null ? projection : tellNotice(projection, marker);
  },

  'meta.change': (projection, { data, at }) => {
    const isNamedLater = data['kind'] === 'mode' || data['kind'] === 'service_tier';
    const id = isText(data['id']) ? data['id'] : nextMarkerId(projection, 'mt_mt').slice('mt_'.length);
    const marker = manualMetaMarker(isNamedLater ? { ...data, id, ts: numberOr(data['ts'], at) } : data);
    return marker === null ? projection : reconcileManualConfigurationMarkers(pushMarker(projection, marker));
  },
};
