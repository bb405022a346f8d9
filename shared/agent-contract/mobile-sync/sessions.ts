// One stretch of the session list: whole, or as the changes since the version that the phone holds.
import { present, type JsonRecord } from '../../../lib/json';
import { HOME_THINKING_LEVELS, type ThinkingLevel } from '../home-defaults';
import type { ModelSelection } from './catalog';
import { resource, versioned, type MobileResource } from './envelope';
import { absent, anyText, distinct, fields, finite, flag, id, ids, list, oneOf, optional, refuse, text, token, whole } from './fields';
import type { MobileTerminal } from './view';

export interface MobileSession {
  readonly id: string;
  readonly title: string;
  readonly workspace: string;
  readonly status: 'idle' | 'busy';
  readonly thinkingLevel: ThinkingLevel;
  readonly model: ModelSelection;
  readonly messageCount: number;
  readonly createdAt: number;
  readonly updatedAt: number;
  readonly parentId?: string;
  readonly purpose?: 'memory-repair';
  readonly reception?: { readonly owner: string; readonly jobId: string; readonly promptHash: string };
  readonly friend?: { readonly owner: string; readonly reference: string; readonly kind: 'reception' | 'receipt' };
  readonly lastTerminal?: Omit<MobileTerminal, 'revision'>;
  readonly [field: string]: unknown;
}

/**
 * Whole numbers, with count at most 200 and from plus count at most total; listWindow enforces
 * this. What count measures depends on the status: the listed sessions in a snapshot or reset,
 * upserts and removals together in a diff.
 */
interface MobileListWindow {
  readonly from: number;
  readonly count: number;
  readonly total: number;
}

interface SessionsBase extends MobileResource<'sessions'> {
  readonly window: MobileListWindow;
}

interface SessionsPage extends SessionsBase {
  readonly complete: boolean;
  /** Present exactly when the list is not complete. */
  readonly nextCursor?: string;
  readonly removed: readonly string[];
}

export type MobileSessionsReply =
  | (SessionsBase & { readonly status: 'notModified' })
  | (SessionsPage & { readonly status: 'diff'; readonly baseVersion: string; readonly upserts: readonly MobileSession[] })
  | (SessionsPage & {
      readonly status: 'snapshot' | 'reset';
      readonly sessions: readonly MobileSession[];
      /** Sessions outside this stretch that the phone still shows. */
      readonly retained: readonly MobileSession[];
    });

/**
 * Named fields are checked and written over a copy of the raw session, so unknown fields at the
 * top level survive. The nested objects are built anew from their named fields, so anything else
 * inside model, reception, friend or lastTerminal is dropped.
 */
function session(value: unknown): MobileSession {
  const raw = fields<MobileSession>(value);
  // Both ids of the model may be empty strings, as may title and workspace: anyText asks only for
  // a string, where text would refuse an empty one.
  const model = fields<ModelSelection>(raw.model);
  return {
    ...(value as JsonRecord),
    id: id(raw.id),
    title: anyText(raw.title),
    workspace: anyText(raw.workspace),
    status: oneOf(raw.status, ['idle', 'busy']),
    thinkingLevel: oneOf(raw.thinkingLevel, HOME_THINKING_LEVELS),
    model: { providerId: anyText(model.providerId), modelId: anyText(model.modelId) },
    messageCount: whole(raw.messageCount),
    createdAt: finite(raw.createdAt),
    updatedAt: finite(raw.updatedAt),
    ...present({
      parentId: optional(raw.parentId, id),
      purpose: optional(raw.purpose, (purpose) => oneOf(purpose, ['memory-repair'])),
      reception: optional(raw.reception, (value) => {
        const reception = fields<NonNullable<MobileSession['reception']>>(value);
        return { owner: text(reception.owner), jobId: text(reception.jobId), promptHash: text(reception.promptHash) };
      }),
      friend: optional(raw.friend, (value) => {
        const friend = fields<NonNullable<MobileSession['friend']>>(value);
        return { owner: text(friend.owner), reference: text(friend.reference), kind: oneOf(friend.kind, ['reception', 'receipt']) };
      }),
      lastTerminal: optional(raw.lastTerminal, (value) => {
        // The revision is neither asked for nor kept here, unlike in the terminal of a view.
        const last = fields<MobileTerminal>(value);
        return { reason: oneOf(last.reason, ['completed', 'error', 'aborted']), at: finite(last.at) };
      }),
    }),
  };
}

/**
 * Refuses the whole list when it is over the limit, when one session is malformed or when two
 * share an id.
 */
const sessions = (value: unknown, limit: number) => distinct(list(value, session, limit), ({ id }) => id);

function listWindow(value: unknown): MobileListWindow {
  const raw = fields<MobileListWindow>(value);
  const window = { from: whole(raw.from), count: whole(raw.count), total: whole(raw.total) };
  // From 180 with count 20 and total 200 passes, since the stretch ends exactly at the total;
  // count 21 would reach 201 and is refused. An empty list with three zeros passes too.
  return window.count <= 200 && window.from + window.count <= window.total ? window : refuse();
}

/**
 * The envelope and window are checked for each status. An unchanged reply ends early; the others
 * share the checks of cursor and removals before the status decides which lists are read.
 */
export function decodeMobileSessions(reply: unknown): MobileSessionsReply {
  const raw = versioned<
    SessionsPage & {
      status: string;
      baseVersion: string;
      upserts: readonly MobileSession[];
      sessions: readonly MobileSession[];
      retained: readonly MobileSession[];
    }
  >(reply);
  const base = { ...resource(raw, 'sessions'), window: listWindow(raw.window) };
  if (raw.status === 'notModified') {
    absent(raw.sessions, raw.upserts, raw.removed, raw.retained, raw.nextCursor);
    return { ...base, status: raw.status };
  }
  const complete = flag(raw.complete);
  const nextCursor = optional(raw.nextCursor, (cursor) => text(cursor));
  // The flag and the cursor must tell the same story. Complete with a cursor compares true with
  // false, and incomplete without one compares false with true; both are refused.
  if (complete !== (nextCursor === undefined)) refuse();
  const removed = ids(raw.removed);
  const page = { ...base, complete, ...present({ nextCursor }), removed };
  // ids has already refused duplicates, so the length of removed is a true count of ids. The set
  // serves the lookups below.
  const gone = new Set(removed);
  const none = (kept: readonly MobileSession[]) => !kept.some(({ id }) => gone.has(id));

  if (raw.status === 'diff') {
    const upserts = sessions(raw.upserts, 200);
    // Every change counts towards the window: with count 5, three upserts and two removals fit. A
    // session that is both changed and removed is refused.
    if (upserts.length + removed.length !== base.window.count || !none(upserts)) refuse();
    return { ...page, status: raw.status, baseVersion: token(raw.baseVersion), upserts };
  }
  // Only these two statuses remain. As refuse returns never, the compiler also narrows the status
  // for the reply below.
  if (raw.status !== 'snapshot' && raw.status !== 'reset') refuse();
  const listed = sessions(raw.sessions, 200);
  const retained = sessions(raw.retained, 128);
  // Retained sessions have their own limit of 128 and do not count towards the window, but like
  // the listed ones they may not appear among the removed.
  if (listed.length !== base.window.count || !none(listed) || !none(retained)) refuse();
  return { ...page, status: raw.status, sessions: listed, retained };
}
