// Puts a window of a session's messages, as of a cut through the events, into what the phone knows of the session.
import { fieldsOf, listOf, textOr } from '../../../../../lib/json';
import type { CachedWindow } from '../../realtime/model/sync-cache/materialize-window-reply';
import { applyHistoryPage } from './projection/history-page';
import { applyQueueSnapshot, applyTodosSnapshot } from './projection/queue-snapshot';
import { createLiveProjection, type SessionProjection } from './projection/session-projection';
import type { TodoItem } from './projection/session-records';
import { collectPreviewCandidates, deriveConversationPreview } from './state/conversation-preview';
import type { ConversationsChange } from './state/conversation-read-state';

const readTodo = (value: unknown): TodoItem => {
  const { title, content, status } = fieldsOf(value);
  return { content: (textOr(title, '') || textOr(content, '')).trim(), status: textOr(status, '') || 'pending' };
};

/** `isReset`: the computer has started the session's messages over. */
export function installWindow(
  known: SessionProjection = createLiveProjection(),
  { page, aux }: CachedWindow,
  isReset: boolean,
  now: number,
): SessionProjection {
  const { canonicalView: _, ...viewless } = known;
  const shown = applyHistoryPage(isReset ? viewless : known, page, now, Math.max(1, known.loadedHistoryPages));
  const { todos } = fieldsOf(aux.todo);
  const listed = Array.isArray(todos) ? applyTodosSnapshot({ ...shown, todos: null }, listOf(todos).map(readTodo)) : shown;
  return aux.queue === undefined ? listed : applyQueueSnapshot(listed, aux.queue);
}

/** The session's row says what the window's last message says. */
export const previewWindow =
  ({ sessionId, page }: CachedWindow, optimistic: SessionProjection['optimistic']): ConversationsChange =>
  ({ conversations }) => {
    const row = conversations.find(({ id }) => id === sessionId);
    if (row === undefined) return {};
    const preview = deriveConversationPreview(collectPreviewCandidates(page, optimistic), row.preview);
    const status = page.busy ? 'running' : 'idle';
    if (row.preview === preview && row.status === status) return {};
    return { conversations: conversations.map((other) => (other === row ? { ...row, preview, status } : other)) };
  };
