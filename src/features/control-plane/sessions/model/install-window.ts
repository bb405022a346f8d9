// Puts a window of a session's messages, as of a cut through the events, into what the phone knows of the session.
import { fieldsOf, textOr } from '../../../../../lib/json';
import { DEFAULT_WINDOW_LIMIT } from '../../realtime/model/sync-cache/cache-window-key';
import type { CachedWindow } from '../../realtime/model/sync-cache/materialize-window-reply';
import { withAsked, withoutDecided } from './projection/asked';
import { applyHistoryPage } from './projection/history-page';
import { applyTodosSnapshot } from './projection/queue-snapshot';
import { createLiveProjection, type SessionProjection } from './projection/session-projection';
import type { TodoItem } from './projection/session-records';
import { collectPreviewCandidates, deriveConversationPreview, type PreviewCandidate } from './state/conversation-preview';
import type { ConversationsChange } from './state/conversation-read-state';

const readTodo = (value: unknown): TodoItem => {
  const { title, content, status } = fieldsOf(value);
  return { content: (textOr(title, '') || textOr(content, '')).trim(), status: textOr(status, '') || 'pending' };
};

interface WindowAtCut {
  readonly window: CachedWindow;
  /** The computer has started the session's messages over. */
  readonly isReset: boolean;
  /** Events have taken the session further than the cut: of what is not part of the messages the phone knows more. */
  readonly isOvertaken: boolean;
  /** The requests of the session that the phone shows. */
  readonly requests: ReadonlySet<string>;
}

export function installWindow(
  known: SessionProjection = createLiveProjection(),
  { window, isReset, isOvertaken, requests }: WindowAtCut,
  now: number,
): SessionProjection {
  const { page, aux } = window;
  const { canonicalView: _, ...viewless } = known;
  const installed = applyHistoryPage(isReset ? viewless : known, page, now);
  // Beyond a gap nothing is kept.
  const pages = Math.ceil((installed.canonicalView?.items.size ?? 0) / DEFAULT_WINDOW_LIMIT);
  const shown = { ...installed, loadedHistoryPages: Math.max(1, Math.min(known.loadedHistoryPages, pages)) };
  const { todos } = fieldsOf(aux.todo);
  const read = Array.isArray(todos) ? todos.map(readTodo) : undefined;
  if (isOvertaken) return withoutDecided(read === undefined ? shown : applyTodosSnapshot(shown, read), aux, requests);
  return withAsked(read === undefined ? shown : applyTodosSnapshot({ ...shown, todos: null }, read), window.sessionId, aux, now);
}

/** The last thing that was said in the session, with what this phone is just sending. */
export const lastSaid = ({ page }: CachedWindow, session: SessionProjection | undefined) =>
  collectPreviewCandidates(page, session).findLast(({ text }) => text !== '');

/** The session's row says it, too; without it, only whether the session works. */
export const rowOfWindow =
  (sessionId: string, busy: boolean, said?: PreviewCandidate): ConversationsChange =>
  ({ conversations }) => {
    const row = conversations.find(({ id }) => id === sessionId);
    if (row === undefined) return {};
    const preview = said === undefined ? row.preview : deriveConversationPreview([said], '');
    const status = busy ? 'running' : 'idle';
    if (row.preview === preview && row.status === status) return {};
    return { conversations: conversations.map((other) => (other === row ? { ...row, preview, status } : other)) };
  };
