// The conversation list of the chosen computer.
import { createOwnedSlice, type SliceChange } from '../../../core/owned-slice';
import { DOMAIN_FIELDS } from '../../../core/state';
import { retiresPc } from '../../../core/state-domain';
import type { Guard } from '../../../core/state-domain';
import { sortConversations } from './conversation';

export type ConversationsChange = SliceChange<(typeof DOMAIN_FIELDS.conversationReads)[number], 'pinnedSessionIds'>;

const nothingListed = {
  conversations: [],
  hasMoreConversations: false,
  loadingMoreConversations: false,
  loadingOlderBySession: {},
  lastMessagesPageBytes: null,
};

export function createConversationReadState() {
  const { registration, update } = createOwnedSlice({
    name: 'conversationReads',
    fields: DOMAIN_FIELDS.conversationReads,
    reads: ['pinnedSessionIds'],
    resets: ['pc'],
    reset: (resets) => (retiresPc(resets) ? nothingListed : {}),
  });
  return {
    registration,
    update: (change: ConversationsChange, guard?: Guard) => update(change, guard),
    loadingMore: (loadingMoreConversations: boolean, guard?: Guard) => update(() => ({ loadingMoreConversations }), guard),
    /** Goes with every change of the pins, in the same transition. */
    reorderPinned: () =>
      update(({ conversations }, { pinnedSessionIds }) => ({ conversations: sortConversations(conversations, pinnedSessionIds) })),
  };
}
