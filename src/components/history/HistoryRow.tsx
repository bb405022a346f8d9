import type { SessionListRow } from '../../features/control-plane/sessions/model/session-groups';
import type { Conversation } from '../../features/control-plane/sessions/model/state/conversation';
import { formatAge } from '../account/account-words';
import { MoreRow } from './MoreRow';
import type { RowTaps } from './row-taps';
import { SessionRow } from './SessionRow';
import { historyTexts as texts } from './texts';
import { WorkspaceRow } from './WorkspaceRow';

export type HeldWorkspace = Pick<Extract<SessionListRow, { readonly kind: 'workspace' }>, 'path' | 'name' | 'pinned' | 'isCurrent'>;

export interface RowActions {
  readonly taps: RowTaps;
  readonly openSession: (id: string) => void;
  readonly handleLongPress: (conversation: Conversation) => void;
  readonly toggleWorkspaceFold: (path: string, folded: boolean) => void;
  readonly handleWorkspaceLongPress: (workspace: HeldWorkspace) => void;
  readonly toggleGroupExpanded: (key: string) => void;
  readonly showEarlier: () => void;
}

export function rowKey(row: SessionListRow): string {
  if (row.kind === 'session') return row.conversation.id;
  if (row.kind === 'workspace') return `ws:${row.path}`;
  return row.kind === 'group-more' ? `more:${row.workspace}` : 'hidden-workspaces';
}

interface HistoryRowProps {
  readonly row: SessionListRow;
  readonly actions: RowActions;
  readonly now: number;
}

/** Its parts are drawn anew only when they show something else, so what happens in one session costs one row. */
export function HistoryRow({ row, actions, now }: HistoryRowProps) {
  if (row.kind === 'session') {
    const { conversation, showWorkspaceTag = false, workspaceName } = row;
    const age = formatAge(conversation.updatedAt, now);
    return (
      <SessionRow conversation={conversation} age={age} workspaceName={showWorkspaceTag ? workspaceName : undefined} actions={actions} />
    );
  }
  if (row.kind === 'workspace') return <WorkspaceRow {...row} actions={actions} />;
  if (row.kind === 'group-more') {
    const label = row.expanded ? texts.less : texts.more(row.hidden);
    return <MoreRow label={label} expanded={row.expanded} workspace={row.workspace} actions={actions} />;
  }
  const label = row.expanded ? texts.withoutEarlier : texts.earlier(row.hiddenGroups, row.hiddenSessions);
  return <MoreRow label={label} expanded={row.expanded} actions={actions} />;
}
