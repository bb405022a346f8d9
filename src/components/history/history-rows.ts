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

export const historyFacts = (state: RuntimeData) => ({
  conversations: state.conversations,
  recents: state.workspaceRecents,
  current: state.currentWorkspacePath || state.runtimeConfig.workspacePath,
  meta: state.workspaceMeta,
  hostPlatform: connectedPcPlatform(state),
  pins: state.pinnedSessionIds,
});
type HistoryFacts = ReturnType<typeof historyFacts>;

export const drawerLocalOrder = (facts: HistoryFacts, now: number): OrderSnapshot => computeOrderSnapshot(collectGroups(facts), now);

/** `query` is in lower case; an empty one searches nothing. */
export function historyRows(
  facts: HistoryFacts,
  snapshot: OrderSnapshot,
  { view, expandedGroups, showsEarlier }: HistoryView,
  query: string,
): readonly SessionListRow[] {
  const { conversations, pins } = facts;
  if (query !== '')
    return conversations
      .filter(({ title }) => (title || texts.unnamed).toLowerCase().includes(query))
      .map((conversation) => ({ kind: 'session', conversation, workspace: conversation.directory }));
  if (view === 'all') return buildAllConversationRows({ conversations, snapshot, pins });
  return buildWorkspaceRows({ groups: collectGroups(facts), snapshot, pins, expandedGroups, showHidden: showsEarlier });
}
