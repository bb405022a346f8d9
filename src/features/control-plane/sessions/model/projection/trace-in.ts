// What a session shows of a prompt, whichever way its computer tells of messages.
import { promptTrace, type PromptTrace } from './canonical-view';
import type { SessionProjection } from './session-projection';

export function traceIn(session: SessionProjection | undefined, messageId: string, clientRequestId: string): PromptTrace {
  if (session === undefined) return 'unseen';
  const { canonicalView, messages, queueItemIds, loadedHistoryPages } = session;
  if (canonicalView !== undefined) return promptTrace(canonicalView, messageId, clientRequestId);
  const message = messages.get(messageId);
  if (message !== undefined && message.queued !== true) return 'settled';
  if (message !== undefined || queueItemIds.has(messageId)) return 'waits';
  return loadedHistoryPages > 0 ? 'absent' : 'unseen';
}
