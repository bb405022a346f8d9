// The conversation list as it was kept for the next start. Half a list, or one that does not fit what was kept beside it, is none.
import { fieldsOf, isName, isRecord, isText, isWhole, listOf } from '../../../../../lib/json';
import type { Conversation } from './state/conversation';

const NEEDED = ['id', 'updatedAt', 'preview', 'directory', 'deviceId'] as const;
const MAX_CURSOR = 4096;

/** At rest: nothing is known of what the sessions do now. Null when it cannot be read. */
export function readSavedRows(data: unknown): readonly Conversation[] | null {
  if (!Array.isArray(data) || !data.every((row) => isRecord(row) && NEEDED.every((field) => isText(row[field])))) return null;
  return (data as readonly Conversation[]).map((row) => ({ ...row, status: 'idle' }));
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
