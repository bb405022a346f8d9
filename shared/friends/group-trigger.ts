// Whether an assistant answers a group message, and why.
import { isGroupMentionAllToken, mentionKey, parseGroupMentions } from './group-mentions';
import type { GroupMessage } from './group-records';

/** After this many answers of assistants in a row, none answers another one any more. */
const GROUP_DEFAULT_AGENT_LOOP_CAP = 3;

interface GroupTriggerQuestion {
  readonly self: {
    readonly accountId: string;
    readonly deviceId: string;
    readonly memberId: string;
    readonly displayName: string;
    readonly aliases?: readonly string[];
  };
  readonly message: GroupMessage;
  /**
   * With 0 no message of an assistant is answered, since a count of 0 already reaches it.
   */
  readonly maxConsecutiveAgentTurns?: number;
  /**
   * Counted by the caller; left out it is 0.
   */
  readonly recentConsecutiveAgentTurns?: number;
}

interface GroupTriggerDecision {
  readonly trigger: boolean;
  readonly reason: 'ignored_self' | 'ignored_loop_cap' | 'ignored_not_addressed' | 'targeted' | 'replied' | 'mentioned' | 'mentioned_all';
}

const withoutBlanks = (name: string) => name.replace(/\s/g, '');

/**
 * The order decides. Own messages and the loop cap come before any address, so being targeted
 * cannot keep two assistants answering each other past the cap. After that a target outranks a
 * reply, and a reply outranks a mention.
 */
export function shouldTriggerGroupAgent(question: GroupTriggerQuestion): GroupTriggerDecision {
  const { self, message, maxConsecutiveAgentTurns = GROUP_DEFAULT_AGENT_LOOP_CAP, recentConsecutiveAgentTurns = 0 } = question;
  const { senderType, senderAccountId, senderDeviceId, targetMemberIds, replyToMemberId } = message;
  // A human's message is not own, even from the same account and device: people may talk to their
  // own assistant.
  const isOwn = senderType !== 'human' && senderAccountId === self.accountId && senderDeviceId === self.deviceId;
  if (isOwn) return { trigger: false, reason: 'ignored_self' };
  if (senderType === 'agent' && recentConsecutiveAgentTurns >= maxConsecutiveAgentTurns)
    return { trigger: false, reason: 'ignored_loop_cap' };
  if (targetMemberIds?.includes(self.memberId) === true) return { trigger: true, reason: 'targeted' };
  if (replyToMemberId !== undefined && replyToMemberId !== '' && replyToMemberId === self.memberId)
    return { trigger: true, reason: 'replied' };
  const reason = namedIn(message, [self.memberId, self.displayName, self.deviceId, ...(self.aliases ?? [])]);
  return { trigger: reason !== undefined, reason: reason ?? 'ignored_not_addressed' };
}

/** The first mention that means somebody with these names decides. */
function namedIn({ senderType, text, mentions = [] }: GroupMessage, names: readonly string[]): 'mentioned' | 'mentioned_all' | undefined {
  const own = names.map((name) => name.trim().toLocaleLowerCase()).filter((name) => name !== '');
  for (const name of [...mentions, ...parseGroupMentions(text)].map(mentionKey)) {
    if (name === '') continue;
    if (isGroupMentionAllToken(name)) {
      if (senderType === 'human') return 'mentioned_all';
    } else if (own.some((known) => known === name || withoutBlanks(known) === withoutBlanks(name))) return 'mentioned';
  }
  return undefined;
}
