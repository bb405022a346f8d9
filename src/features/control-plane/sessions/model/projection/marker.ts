// Everything in a session's timeline that is not a message: notices, errors, compactions and decisions.
import { isName, isRecord, nameOr } from '../../../../../../lib/json';
import { sameFact } from '../../../../../../lib/same-fact';
import { capAsyncNoticeSegments, unwrapSystemNotice } from '../rows/notice-segments';
import { noticeFamilyOf, noticeJobsOf } from './notice-jobs';
import type { ErrorClass, NoticeJob, NoticeSegment } from './session-records';
import { capNoticeText, truncateOneLine } from './session-text';

interface MarkerBase {
  readonly id: string;
  readonly ts: number;
  /** A read has brought it, and the event that tells of it may still come. */
  readonly isUntold?: boolean;
}

/** A change of the model that was made on this phone, as the engine records it. */
interface ModelChange {
  readonly id: string;
  readonly ts: number;
  readonly kind: 'model';
  readonly value: string;
  readonly source: 'session-ui';
  readonly thinkingLevel: string;
}

export interface NoticeMarker extends MarkerBase {
  readonly kind: 'notice';
  readonly text: string;
  readonly noticeKey?: string;
  readonly customType?: string;
  readonly attribution?: string;
  readonly details?: unknown;
  readonly metaKind?: string;
  readonly source?: string;
  readonly rawMeta?: ModelChange;
}

export interface ErrorMarker extends MarkerBase {
  readonly kind: 'error';
  readonly cls: ErrorClass;
  readonly text: string;
  readonly providerId?: string;
  readonly fennErrorType?: string;
  readonly messageId?: string;
}

interface CompactMarker extends MarkerBase {
  readonly kind: 'compact';
  readonly fromTokens: number;
  readonly toTokens: number;
  /** Absent until the engine has confirmed the compaction. */
  readonly compactionId?: string;
}

export type Marker =
  | NoticeMarker
  | ErrorMarker
  | CompactMarker
  | (MarkerBase & { readonly kind: 'job'; readonly jobs: readonly NoticeJob[]; readonly segments: readonly NoticeSegment[] })
  | (MarkerBase & { readonly kind: 'permission'; readonly tool: string; readonly decision: 'allow' | 'always' | 'deny' })
  | (MarkerBase & { readonly kind: 'question'; readonly question: string; readonly answered: boolean; readonly answerPreview?: string })
  | (MarkerBase & { readonly kind: 'fallback'; readonly rawType: string; readonly text: string });

export function classifyError(type: unknown): ErrorClass {
  if (type === 'credits_required') return type;
  return type === 'provider_quota' || type === 'provider_auth' ? 'provider_quota' : 'generic';
}

const PROVIDER_NAMES: ReadonlyMap<string, string> = new Map([['dedide', 'Orvo AI']]);

function modelMetaDisplayValue(reference: string): string {
  const slash = reference.indexOf('/');
  const provider = slash < 0 ? reference : reference.slice(0, slash);
  return (PROVIDER_NAMES.get(provider) ?? provider) + reference.slice(provider.length);
}

/** The notice of a configuration change; null for a change that does not show. */
export function manualMetaMarker(change: unknown): NoticeMarker | null {
  if (!isRecord(change)) return null;
  const { id, ts, kind, value, source, thinkingLevel } = change;
  if (!isName(id) || !isName(value) || typeof ts !== 'number' || !Number.isFinite(ts)) return null;
  const base = { id: `mt_${id}`, ts, kind: 'notice', noticeKey: 'notice.info' } as const;
  if (kind === 'service_tier' || kind === 'mode') return { ...base, metaKind: kind, text: `${kind}：${value}` };
  if (source !== 'session-ui' || kind !== 'model' || !isName(thinkingLevel) || ts <= 0) return null;
  return {
    ...base,
    source,
    metaKind: kind,
    rawMeta: { id, ts, kind, value, source, thinkingLevel },
    text: `模型 → ${modelMetaDisplayValue(value)} · 推理档 → ${thinkingLevel}`,
  };
}

/** A notice that the engine or one of its extensions wrote; null when it says nothing. */
export function customNoticeMarker(id: string, ts: number, notice: unknown): Marker | null {
  if (!isRecord(notice)) return null;
  const content = typeof notice['content'] === 'string' ? notice['content'] : '';
  const { customType, attribution, details } = notice;
  const jobs = isName(customType) && noticeFamilyOf(customType) === 'job' ? noticeJobsOf(details) : null;
  if (jobs !== null) return { id, ts, kind: 'job', jobs, segments: capAsyncNoticeSegments(content) };
  if (content.trim() === '') return null;
  return {
    id,
    ts,
    kind: 'notice',
    text: capNoticeText(unwrapSystemNotice(content.trim())),
    ...(isName(customType) ? { customType } : undefined),
    ...(isName(attribution) ? { attribution } : undefined),
    ...(details === undefined ? undefined : { details }),
  };
}

const isPlainNotice = (marker: Marker): marker is NoticeMarker =>
  marker.kind === 'notice' &&
  marker.source !== 'session-ui' &&
  marker.customType === undefined &&
  marker.attribution === undefined &&
  marker.details === undefined;

const withoutNoticePrefix = (id: string) => id.replace(/^(?:nt_)+/, '');

/** The engine repeats some configuration changes as notices; the phone shows its own words for them instead. */
export function isHiddenConfigurationMarker(marker: Marker): boolean {
  if (!isPlainNotice(marker) || !withoutNoticePrefix(marker.id).startsWith('mt_')) return false;
  const { metaKind, text } = marker;
  if (metaKind === 'mode' || metaKind === 'service_tier') return false;
  return metaKind === 'model' || metaKind === 'thinking_level' || /^(?:模型|推理档)：/.test(text);
}

/** A change of the model that was made on this phone. */
export function isPhoneModelChange(marker: Marker): marker is NoticeMarker {
  return marker.kind === 'notice' && marker.source === 'session-ui' && marker.metaKind === 'model' && marker.id.startsWith('mt_mm_');
}

/** Whether the marker is the engine's copy of one of the changes with these ids. */
export function repeatsChange(marker: Marker, ids: ReadonlySet<string>): boolean {
  return isPlainNotice(marker) && marker.id.startsWith('nt_') && ids.has(withoutNoticePrefix(marker.id));
}

const ERROR_LENGTH = 200;

/** What went wrong, as far as there is room for it. */
export const errorLine = (message: unknown) => truncateOneLine(nameOr(message, '未知错误'), ERROR_LENGTH);

/** How far apart what an event announced and what the engine knows of it later may lie. */
const PROVISIONAL_MS = 10_000;

/** Events name neither notices nor the messages of some errors, so the phone numbers them: `told` may be what the history calls `known`. */
function isSameNews(told: Marker, known: Marker): boolean {
  if (!/^(?:nt|err)_\d+$/.test(told.id)) return false;
  // An answer is dated by its start.
  if (told.kind === 'error') return known.kind === 'error' && known.ts <= told.ts && errorLine(known.text) === told.text;
  if (Math.abs(told.ts - known.ts) > PROVISIONAL_MS) return false;
  if (told.kind === 'notice') return known.kind === 'notice' && known.text === told.text;
  return told.kind === 'job' && known.kind === 'job' && sameFact([told.jobs, told.segments], [known.jobs, known.segments]);
}

/** A history does not say what a compaction has left: whoever heard of it knows. */
const withRest = (known: Marker, heard: Marker | undefined): Marker =>
  known.kind === 'compact' && known.toTokens === 0 && heard?.kind === 'compact' ? { ...known, toTokens: heard.toTokens } : known;

/** The markers with those that a page of history brings. What an event has told of already shows once, under the name of the history. */
export function joinMarkers(own: ReadonlyMap<string, Marker>, history: ReadonlyMap<string, Marker>): ReadonlyMap<string, Marker> {
  const joined = new Map(own);
  for (const [id, known] of history) {
    const marker = withRest(known, own.get(id));
    const told = own.has(id) ? undefined : [...own.values()].find((other) => joined.has(other.id) && isSameNews(other, marker));
    if (told !== undefined) joined.delete(told.id);
    const isUntold = own.get(id)?.isUntold ?? (!own.has(id) && told === undefined);
    joined.set(id, isUntold ? { ...marker, isUntold } : marker);
  }
  return settleProvisionalCompactions(joined);
}

/** What a read has brought before the event that tells of it now. */
export const untoldNews = (markers: ReadonlyMap<string, Marker>, told: Marker) =>
  [...markers.values()].find((marker) => marker.isUntold === true && isSameNews(told, marker));

/** Without the compactions that a confirmed one stands for; the very same map when there are none. */
export function settleProvisionalCompactions(markers: ReadonlyMap<string, Marker>): ReadonlyMap<string, Marker> {
  const compactions = [...markers.values()].filter((marker) => marker.kind === 'compact');
  const confirmed = compactions.filter(({ compactionId }) => compactionId !== undefined);
  const replaced = compactions.filter(
    ({ compactionId, ts }) => compactionId === undefined && confirmed.some((other) => Math.abs(other.ts - ts) <= PROVISIONAL_MS),
  );
  if (replaced.length === 0) return markers;
  const settled = new Map(markers);
  for (const { id } of replaced) settled.delete(id);
  return settled;
}
