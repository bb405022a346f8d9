// Which signs stand above a conversation. What a sign has opened closes with it.
import type { SessionExtras, UsageLine } from '../../features/control-plane/sessions/model/rows/chat-row';

export const waitingCount = ({ queued, queuedEngine }: SessionExtras): number => queuedEngine + queued.length;

export function sessionToolbarVisibility(extras: SessionExtras, usage: UsageLine | null) {
  const { todos, subagents, changes } = extras;
  return {
    queue: waitingCount(extras) > 0,
    todo: todos.length > 0,
    subagent: subagents.length > 0,
    changes: changes.additions > 0 || changes.deletions > 0,
    usage: usage !== null && Number.isFinite(usage.contextLimit) && usage.contextLimit > 0,
  };
}
