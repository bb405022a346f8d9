// What the page of a session has to tell in the one line above it.
import type { ConnectionCopy } from '../../../features/control-plane/core/copy/copy';
import type { ChatRow, UserRow } from '../../../features/control-plane/sessions/model/rows/chat-row';
import type { RowHandlers } from '../../conversation-rows/RowView';
import type { ChatStatusNotice } from '../../status/chat-status-registry';
import { conversationTexts as texts } from '../texts';

interface SessionFacts {
  readonly rows: readonly ChatRow[];
  /** The computer says that there is no such session. */
  readonly isGone: boolean;
  readonly isLoadingOlder: boolean;
  /** Why it could not be read; null when it was. */
  readonly failure: string | null;
}

const SENT_HERE = 'opt_';

/** Of a prompt that this phone has sent and the computer does not show yet. */
export const requestIdOf = ({ id }: Pick<ChatRow, 'id'>): string | null => (id.startsWith(SENT_HERE) ? id.slice(SENT_HERE.length) : null);

export function sessionNotice(
  { rows, isGone, isLoadingOlder, failure }: SessionFacts,
  { onQueryUnknown, onRetryFailed, onSync }: RowHandlers & { readonly onSync: () => void },
  { outbox, deliveryActions, workHistory }: Pick<ConnectionCopy, 'outbox' | 'deliveryActions' | 'workHistory'>,
): ChatStatusNotice | null {
  const sentWith = (mark: 'unconfirmed' | 'failed') =>
    rows.find((row): row is UserRow => row.kind === 'user' && row[mark] === true && requestIdOf(row) !== null);
  const unclear = sentWith('unconfirmed');
  if (unclear) {
    const query = { label: deliveryActions.query, onPress: () => onQueryUnknown?.(unclear) };
    return { kind: 'progress', text: outbox.unknown, details: deliveryActions.checking, actions: [query] };
  }
  const failed = sentWith('failed');
  if (failed) {
    const retry = { label: deliveryActions.retry, onPress: () => onRetryFailed?.(failed) };
    return { kind: 'error', text: outbox.failed, details: failed.why ?? deliveryActions.original, actions: [retry] };
  }
  if (isGone) return { kind: 'error', text: texts.missing, details: texts.missingHere };
  if (failure !== null)
    return { kind: 'error', text: workHistory.failure, details: failure, actions: [{ label: workHistory.sync, onPress: onSync }] };
  return isLoadingOlder ? { kind: 'progress', text: texts.loadingOlder } : null;
}
