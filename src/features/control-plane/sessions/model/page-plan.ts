// What a read of a session's messages makes of the session's row.
import type { JsonRecord } from '../../../../../lib/json';
import { statusAfter, type ListRead } from './list-plan';
import type { SessionProjection } from './projection/session-projection';
import { newConversation, sortConversations, type Conversation } from './state/conversation';
import { collectPreviewCandidates, deriveConversationPreview } from './state/conversation-preview';
import type { ConversationsChange } from './state/conversation-read-state';

/** The workspace of `config` is the session's own, where it is known. */
interface SessionRead extends ListRead {
  readonly sessionId: string;
  /** Null when the computer gave none. */
  readonly page: JsonRecord | null;
}

const said = ({ page }: SessionRead, projection: SessionProjection | undefined) =>
  page === null ? [] : collectPreviewCandidates(page, projection);

/** When the message was written that the row shows from now on. */
export const previewAtOf = (read: SessionRead, projection: SessionProjection | undefined) => said(read, projection).at(-1)?.ts;

/** `projection`: the session with the page in it, asked for when the change is planned. */
export const takePage =
  (read: SessionRead, projection: () => SessionProjection | undefined): ConversationsChange =>
  ({ conversations }, { pinnedSessionIds }) => {
    const { sessionId: id, config, at } = read;
    const known = conversations.find((row) => row.id === id);
    // It was deleted meanwhile.
    if (known === undefined && read.told?.listed.has(id) === true) return {};
    const session = projection();
    const { canonicalView: view } = session ?? {};
    const candidates = said(read, session);
    const before = known ?? { ...newConversation(id, config, config.workspacePath, at), title: '远程会话' };
    const last = candidates.at(-1);
    const row: Conversation = {
      ...before,
      directory: before.directory || config.workspacePath,
      status: view?.ready === true ? (view.busy ? 'running' : 'idle') : statusAfter(read, id, known),
      preview: deriveConversationPreview(candidates, before.preview),
      updatedAt: last === undefined ? before.updatedAt : new Date(last.ts).toISOString(),
      unreadCount: 0,
    };
    return { conversations: sortConversations([row, ...conversations.filter((other) => other !== known)], pinnedSessionIds) };
  };
