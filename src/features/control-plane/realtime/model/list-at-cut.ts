// What a list as of a cut through the events makes of the conversation rows. Sessions that later events have touched stay as those
// events have left them.
import { keepSame } from '../../../../../lib/keep-same';
import { listedRow, type ListRead, type SessionListEntry } from '../../sessions/model/list-plan';
import { sortConversations, buildDeviceSummary } from '../../sessions/model/state/conversation';
import type { ConversationsChange } from '../../sessions/model/state/conversation-read-state';

interface SinceCut {
  /** An event beyond the cut was about this session. */
  readonly hasMoved: (sessionId: string) => boolean;
  /** It is open, or was last. It may lie further back than the list reaches. */
  readonly isOpen: (sessionId: string) => boolean;
  /** It was deleted, as far as the phone has heard. */
  readonly isGone: (sessionId: string) => boolean;
}

export const takeListAtCut =
  (
    entries: readonly SessionListEntry[],
    read: ListRead,
    { hasMoved, isOpen, isGone }: SinceCut,
    hasMoreConversations: boolean,
  ): ConversationsChange =>
  ({ conversations }, { pinnedSessionIds }) => {
    const known = new Map(conversations.map((row) => [row.id, row]));
    const device = buildDeviceSummary(read.config);
    const listed = entries.flatMap((entry) => {
      const row = known.get(entry.id);
      if (!hasMoved(entry.id)) return listedRow(entry, row, read, device);
      return row ?? (isGone(entry.id) ? [] : listedRow(entry, row, read, device));
    });
    const ids = new Set(entries.map(({ id }) => id));
    const others = conversations.filter(({ id }) => !ids.has(id) && (hasMoved(id) || isOpen(id)));
    const rows = sortConversations([...others, ...listed], pinnedSessionIds);
    return { conversations: keepSame(conversations, rows), hasMoreConversations };
  };
