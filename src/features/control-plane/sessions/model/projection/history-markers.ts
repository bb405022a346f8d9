// The markers that a page of history brings.
import { fieldsOf, isName, numberOr, present, textOr } from '../../../../../../lib/json';
import { classifyError, customNoticeMarker, manualMetaMarker, type Marker } from './marker';
import { branchSummaryOf } from './notice-jobs';
import type { HistoryRecord, SessionPage } from './session-page';
import type { Message } from './session-records';

/** What to say of an entry that has no form of its own. */
function fallbackMarkerText({ label, data }: { readonly label: string; readonly data?: unknown }): string {
  const message = fieldsOf(data)['message'];
  return label.startsWith('terminal:') && isName(message) ? message : label;
}

function errorMarker({ id, createdAt, error = {} }: Message): Marker {
  const { message, providerId, fennErrorType } = error;
  return {
    id: `err_message_${id}`,
    ts: createdAt,
    kind: 'error',
    cls: classifyError(fennErrorType),
    text: textOr(message, ''),
    ...present({
      providerId: textOr(providerId, undefined),
      fennErrorType: textOr(fennErrorType, undefined),
    }),
    messageId: id,
  };
}

const branchMarker = (id: string, ts: number, text: string): Marker => ({ id, ts, kind: 'notice', noticeKey: 'branch.summary', text });

function fallbackMarker({ id, ts, label, data }: HistoryRecord, branches: readonly HistoryRecord[]): Marker | null {
  const rawType = textOr(label, '');
  const summary = branchSummaryOf(label, data)?.summary;
  if (summary === undefined) return { id: `fb_${id}`, ts, kind: 'fallback', rawType, text: fallbackMarkerText({ label: rawType, data }) };
  return branches.some((branch) => branch.ts === ts && branch['summary'] === summary) ? null : branchMarker(`fb_${id}`, ts, summary);
}

export const compactionMarkId = (compactionId: string): string => `cp_${compactionId}`;

/** By their ids; the first of an id counts. `messages` are those of the page. */
export function historyMarkers(page: SessionPage, messages: readonly Message[]): ReadonlyMap<string, Marker> {
  const found: readonly (Marker | null)[] = [
    ...messages.filter(({ error }) => error !== undefined).map(errorMarker),
    ...page.compactions.map(({ id, ts, tokensBefore }): Marker => ({
      id: compactionMarkId(id),
      ts,
      kind: 'compact',
      fromTokens: numberOr(tokensBefore, 0),
      toTokens: 0,
      compactionId: id,
    })),
    ...page.notices.map((notice) => customNoticeMarker(`nt_${notice.id}`, notice.ts, notice)),
    ...page.fallbacks.map((fallback) => fallbackMarker(fallback, page.branchSummaries)),
    ...page.meta.map(manualMetaMarker),
    ...page.branchSummaries.map(({ id, ts, summary }) => branchMarker(`bs_${id}`, ts, textOr(summary, ''))),
  ];
  const markers = new Map<string, Marker>();
  for (const marker of found) if (marker !== null && !markers.has(marker.id)) markers.set(marker.id, marker);
  return markers;
}
