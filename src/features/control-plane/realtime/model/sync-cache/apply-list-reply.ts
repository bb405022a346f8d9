// The phone's copy of the session list, and how a reply changes it: as a whole, page by page, or by what is different.
import { present } from '../../../../../../lib/json';
import { sameFact } from '../../../../../../lib/same-fact';
import type { MobileOwner } from '../../../../../../shared/agent-contract/mobile-sync/envelope';
import type { MobileSession, MobileSessionsReply } from '../../../../../../shared/agent-contract/mobile-sync/sessions';
import { completeAux, sameOwner } from './materialize-aux-reply';
import type { CachedAux } from './materialize-aux-reply';
import { miss } from './mobile-sync-cache-miss';

export interface CachedList {
  readonly owner: MobileOwner;
  readonly contentVersion: string;
  /** The cut of the last reply that went in. */
  readonly cutId: string;
  /** How many rows of the whole list have been read, and how many there are. */
  readonly nextFrom?: number;
  readonly total?: number;
  readonly sessions: readonly MobileSession[];
  readonly aux: CachedAux;
  /** The computer has more rows than these. */
  readonly nextCursor?: string;
  /** Differences that have not all arrived yet. A list that has them is neither stored nor shown. */
  readonly pendingDiff?: PendingDiff;
}

interface PendingDiff {
  readonly baseVersion: string;
  readonly targetVersion: string;
  readonly cutId: string;
  readonly nextFrom: number;
  readonly total: number;
  readonly upserts: readonly MobileSession[];
  readonly removed: readonly string[];
}

type Diff = Extract<MobileSessionsReply, { readonly status: 'diff' }>;
type Page = Extract<MobileSessionsReply, { readonly status: 'snapshot' | 'reset' }>;

export function applyListReply(cached: CachedList | undefined, reply: MobileSessionsReply): CachedList {
  const aux = completeAux(reply.aux);
  if (reply.status === 'notModified') {
    const { pendingDiff: _, ...list } = heldList(cached, reply.owner, reply.contentVersion);
    return { ...list, cutId: reply.cut.id, aux };
  }
  const { from, count, total } = reply.window;
  const arrived = reply.status === 'diff' ? reply.upserts.length + reply.removed.length : reply.sessions.length;
  const end = from + count;
  if (arrived !== count || end > total || (reply.complete && end !== total)) miss('page_gap');
  return reply.status === 'diff' ? applyDiff(heldList(cached, reply.owner, reply.baseVersion), reply, aux) : applyPage(cached, reply, aux);
}

/** The copy that a reply builds on. */
function heldList(cached: CachedList | undefined, owner: MobileOwner, contentVersion: string): CachedList {
  if (!Array.isArray(cached?.sessions)) return miss('body_missing');
  if (!sameOwner(cached.owner, owner)) return miss('owner');
  return cached.contentVersion === contentVersion ? cached : miss('version');
}

function applyDiff(list: CachedList, reply: Diff, aux: CachedAux): CachedList {
  const { owner, contentVersion, baseVersion, cut, window, nextCursor } = reply;
  const before = window.from === 0 ? undefined : list.pendingDiff;
  const follows =
    before?.nextFrom === window.from &&
    before.cutId === cut.id &&
    before.baseVersion === baseVersion &&
    before.targetVersion === contentVersion &&
    before.total === window.total;
  if (window.from > 0 && !follows) miss('page_gap');
  const upserts = [...(before?.upserts ?? []), ...reply.upserts];
  const removed = [...(before?.removed ?? []), ...reply.removed];
  const named = new Set([...upserts.map(({ id }) => id), ...removed]);
  if (named.size !== upserts.length + removed.length) miss('body_invalid');
  // What was not read before was not read now.
  const rest = present({ nextCursor: list.nextCursor });
  if (reply.complete) return { owner, contentVersion, cutId: cut.id, sessions: mergeRows(list.sessions, upserts, removed), aux, ...rest };
  if (window.count === 0 || nextCursor === undefined) return miss('page_gap');
  const pendingDiff = { baseVersion, targetVersion: contentVersion, cutId: cut.id, nextFrom: window.from + window.count };
  return { ...list, pendingDiff: { ...pendingDiff, total: window.total, upserts, removed } };
}

function applyPage(cached: CachedList | undefined, reply: Page, aux: CachedAux): CachedList {
  const { owner, contentVersion, cut, window } = reply;
  const isContinued = sameOwner(cached?.owner, owner) && cached?.contentVersion === contentVersion && cached.cutId === cut.id;
  const before = isContinued ? cached : undefined;
  if (window.from > 0 && (before?.nextFrom !== window.from || before.total !== window.total)) miss('page_gap');
  if (before?.total !== undefined && before.total !== window.total) miss('page_gap');
  const rows = [...reply.sessions, ...reply.retained];
  const held = new Map(before?.sessions.map((row) => [row.id, row]));
  if (rows.some((row) => held.has(row.id) && !sameFact(held.get(row.id), row))) miss('body_invalid');
  const readSoFar = before?.nextFrom ?? 0;
  // Reading the first page once more must not forget how far the others have come.
  const nextCursor = window.from === 0 && readSoFar > window.count ? before?.nextCursor : reply.nextCursor;
  return {
    owner,
    contentVersion,
    cutId: cut.id,
    nextFrom: Math.max(readSoFar, window.from + window.count),
    total: window.total,
    sessions: mergeRows(before?.sessions ?? [], rows, reply.removed),
    aux,
    ...present({ nextCursor }),
  };
}

/** Rows that are there keep their places; new ones follow. */
function mergeRows(
  base: readonly MobileSession[],
  incoming: readonly MobileSession[],
  removed: readonly string[],
): readonly MobileSession[] {
  const gone = new Set(removed);
  const rows = new Map(base.filter(({ id }) => !gone.has(id)).map((row) => [row.id, row]));
  const arrived = new Map<string, MobileSession>();
  for (const row of incoming) {
    const same = arrived.get(row.id);
    if (gone.has(row.id) || (same !== undefined && !sameFact(same, row))) miss('body_invalid');
    arrived.set(row.id, row);
    rows.set(row.id, row);
  }
  return [...rows.values()];
}
