// The conversation list of the chosen computer.
import { codedError } from '../../../../../../lib/coded-error';
import type { Locals } from '../../../../../../lib/transition';
import type { SliceChange } from '../../../core/owned-slice';
import { DOMAIN_FIELDS } from '../../../core/state';
import { defineStateDomain, retiresPc } from '../../../core/state-domain';
import type { Guard } from '../../../core/state-domain';
import { sortConversations } from './conversation';

export type ConversationsChange = SliceChange<(typeof DOMAIN_FIELDS.conversationReads)[number], 'pinnedSessionIds'>;

export function createConversationReadState() {
  let runtime: { reset(): void } | undefined;

  const domain = defineStateDomain<ConversationsChange, 'new computer'>()({
    name: 'conversationReads',
    fields: DOMAIN_FIELDS.conversationReads,
    reads: ['pinnedSessionIds'],
    resets: ['pc'],
    plan({ own, reads, intent, resets }) {
      const cleared = retiresPc(resets)
        ? {
            conversations: [],
            hasMoreConversations: false,
            loadingMoreConversations: false,
            loadingOlderBySession: {},
            lastMessagesPageBytes: null,
          }
        : {};
      const patch = { ...cleared, ...intent?.({ ...own, ...cleared }, reads) };
      return resets.length > 0 ? { patch, local: 'new computer' } : { patch };
    },
  });
  const update = (change: ConversationsChange, guard?: Guard) => domain.command(change, guard);

  return {
    registration: domain.registration,
    update,
    loadingMore: (loadingMoreConversations: boolean, guard?: Guard) => update(() => ({ loadingMoreConversations }), guard),
    /** Goes with every change of the pins, in the same transition. */
    reorderPinned: (guard?: Guard) =>
      update(({ conversations }, { pinnedSessionIds }) => ({ conversations: sortConversations(conversations, pinnedSessionIds) }), guard),
    /** `reset` gives up the reads that still run for another computer. */
    bindRuntime(reads: { reset(): void }) {
      if (runtime !== undefined) throw codedError('conversation_read_state_already_bound');
      runtime = reads;
    },
    applyLocal(locals: Locals) {
      if (domain.localOf(locals) !== undefined) runtime?.reset();
    },
  };
}
export type ConversationReadState = ReturnType<typeof createConversationReadState>;
