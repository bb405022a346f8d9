// What is left of a session that the computer has deleted: nothing on the phone, whoever tells of it.
import { withoutEntry } from '../../../../../lib/records';
import type { Command } from '../../../../../lib/transition';
import type { Guard } from '../../core/state-domain';
import type { InteractionChange } from '../../prompts/model/interaction-state';
import type { StateDomains } from '../../runtime/state-domains';
import type { ConversationsChange } from './state/conversation-read-state';

export const withoutSession = (id: string) => ({
  conversations: (({ conversations }) => ({ conversations: conversations.filter((row) => row.id !== id) })) satisfies ConversationsChange,
  interaction: (({ pendingPermissionsByConversation: asked, pendingQuestionsByConversation: open }) => ({
    pendingPermissionsByConversation: withoutEntry(asked, id),
    pendingQuestionsByConversation: withoutEntry(open, id),
  })) satisfies InteractionChange,
});

type Owners = Pick<StateDomains, 'conversations' | 'interaction' | 'sessions'>;

export function forgetSession({ conversations, interaction, sessions }: Owners, id: string, guard?: Guard): readonly Command[] {
  const change = withoutSession(id);
  return [
    conversations.update(change.conversations, guard),
    interaction.update(change.interaction, guard),
    sessions.removeRuntime(id, guard),
  ];
}
