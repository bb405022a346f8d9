// What the history lists, from what is known of the computer's sessions and workspaces.
import type { RuntimeData } from '../../features/control-plane/core/state';
import {
  buildAllConversationRows,
  buildWorkspaceRows,
  collectGroups,
  computeOrderSnapshot,
  connectedPcPlatform,
  type OrderSnapshot,
  type SessionListRow,
} from '../../features/control-plane/sessions/model/session-groups';
import type { HistoryView } from './history-view';
import { historyTexts as texts } from './texts';

/** Equal while nothing of it has changed. */
export const historyFacts = (state: RuntimeData) => ({
  conversations: state.conversations,
  recents: state.workspaceRecents,
  current: state.currentWorkspacePath || state.runtimeConfig.workspacePath,
  meta: state.workspaceMeta,
  hostPlatform: connectedPcPlatform(state),
  pins: state.pinnedSessionIds,
});

export const historyOf = (facts: ReturnType<typeof historyFacts>) => ({ ...facts, groups: collectGroups(facts) });
type History = ReturnType<typeof historyOf>;

export const drawerLocalOrder = ({ groups }: History, now: number): OrderSnapshot => computeOrderSnapshot(groups, now);

/** `query` is in lower case; an empty one searches nothing. */
export function historyRows(
  { conversations, pins, groups }: History,
  snapshot: OrderSnapshot,
  { view, expandedGroups, showsEarlier }: HistoryView,
  query: string,
): readonly SessionListRow[] {
  if (query !== '')
    return conversations
      .filter(({ title }) => (title || texts.unnamed).toLowerCase().includes(query))
      .map((conversation) => ({ kind: 'session', conversation, workspace: conversation.directory }));
  if (view === 'all') return buildAllConversationRows({ conversations, snapshot, pins });
  return buildWorkspaceRows({ groups, snapshot, pins, expandedGroups, showHidden: showsEarlier });
}
