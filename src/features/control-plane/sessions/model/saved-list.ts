// The conversation list as it is kept for the next start: its newest rows, since a start waits for all of them. The computer has the
// others. Half a list, or one that does not fit what was kept beside it, is none.
import { fieldsOf, isName, isRecord, isText, isWhole, listOf } from '../../../../../lib/json';
import type { RuntimeData } from '../../core/state';
import type { CachedList } from '../../realtime/model/sync-cache/apply-list-reply';
import type { Conversation } from './state/conversation';

const MOST_ROWS = 200;

const NEEDED = ['id', 'updatedAt', 'preview', 'directory', 'deviceId'] as const;
const MAX_CURSOR = 4096;

/** The session that is open, or was last, may lie further back. */
export const rowsToKeep = ({ conversations, lastSessionId }: Pick<RuntimeData, 'conversations' | 'lastSessionId'>) =>
  conversations.length <= MOST_ROWS ? conversations : conversations.filter(({ id }, at) => at < MOST_ROWS || id === lastSessionId);

/** The copy of the computer's list that fits the kept rows. */
export function listToKeep(list: CachedList, rows: readonly Conversation[]): CachedList {
  if (list.sessions.length <= MOST_ROWS) return list;
  const ids = new Set(rows.map(({ id }) => id));
  const sessions = list.sessions.filter(({ id }) => ids.has(id));
  const statuses = Object.fromEntries(Object.entries(list.aux.statuses).filter(([id]) => ids.has(id)));
  // Its place in the computer's list is that of no cut: whoever wants more begins anew.
  const place = { cutId: '', nextFrom: sessions.length, total: list.total ?? list.sessions.length, nextCursor: 'more' };
  return { ...list, ...place, sessions, aux: { ...list.aux, statuses } };
}

const saved = new WeakSet<readonly Conversation[]>();

/** Whether the list is as it was kept: the computer has told nothing of it. */
export const isSavedList = (rows: readonly Conversation[]) => saved.has(rows);

/** At rest: nothing is known of what the sessions do now. Null when it cannot be read. */
export function readSavedRows(data: unknown): readonly Conversation[] | null {
  if (!Array.isArray(data) || !data.every((row) => isRecord(row) && NEEDED.every((field) => isText(row[field])))) return null;
  const rows = (data as readonly Conversation[]).map((row): Conversation => ({ ...row, status: 'idle' }));
  saved.add(rows);
  return rows;
}

/** Whether the computer has more sessions than these rows; null when the copy of its list says nothing of them. */
export function hasMoreThanSaved(rows: readonly Conversation[], list: unknown): boolean | null {
  const { sessions, pendingDiff, nextFrom, total, nextCursor } = fieldsOf(list);
  const ids = new Set(rows.map(({ id }) => id));
  const listed = new Set(listOf(sessions).map((session) => fieldsOf(session)['id']));
  const isSameList = ids.size === rows.length && listOf(sessions).length === rows.length && listed.size === rows.length;
  if (!isSameList || ![...listed].every((id) => isText(id) && ids.has(id)) || pendingDiff) return null;
  if (!isWhole(nextFrom) || !isWhole(total) || nextFrom > rows.length || total < rows.length) return null;
  const hasMore = nextFrom < total;
  const isCursor = isName(nextCursor) && nextCursor.length <= MAX_CURSOR;
  return hasMore === isCursor && (hasMore || nextCursor === undefined) ? hasMore : null;
}
