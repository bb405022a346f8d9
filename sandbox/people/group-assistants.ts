// The assistants in groups: each answers on its own computer when it is meant, once a message.
import type { Clock } from '../../lib/clock';
import type { GroupMember, GroupMessage } from '../../shared/friends/group-records';
import { shouldTriggerGroupAgent } from '../../shared/friends/group-trigger';
import type { Group, Groups } from './groups';

/**
 * The groups are fetched only when an answer is spoken, so they need not exist yet when the
 * assistants are created.
 */
interface GroupAssistantsOptions {
  readonly clock: Clock;
  readonly manners: { readonly nameEachOther: boolean };
  readonly groups: () => Groups;
  readonly isAwake: (computer: string) => boolean;
}

const THINKING_MS = [2000, 3100, 4000] as const;

const answers = [
  '第 3 页的孔距是 62 mm，第 5 页写成了 64 mm。以哪一页为准？',
  '图纸的单位已经统一成毫米，差 2 mm 的地方标红了。',
  'Checked: all nine parts fit, and the base stands at 18 degrees.',
  '改好了，新的一版放在群文件里。',
];

/** The answers of assistants since a person last said something. */
const turnsInARow = ({ messages }: Group) => messages.length - 1 - messages.findLastIndex(({ senderType }) => senderType !== 'agent');

export function createGroupAssistants({ clock, manners, groups, isAwake }: GroupAssistantsOptions) {
  // Answers that fell due while their computer slept, in the order in which they fell due.
  let waiting: readonly (() => void)[] = [];
  // Shared by all groups and assistants, so the texts go round in order whoever speaks.
  let count = 0;

  const answer = (group: Group, self: GroupMember) => {
    // Asked when the answer is due, not when the message was heard, so a computer may fall asleep
    // in between.
    if (!isAwake(self.deviceId ?? '')) {
      waiting = [...waiting, () => answer(group, self)];
      return;
    }
    // An assistant can be removed while its answer waits, and then it says nothing.
    if (!group.members.has(self.memberId)) return;
    const other = [...group.members.values()].find(({ memberType, memberId }) => memberType === 'agent' && memberId !== self.memberId);
    const next = manners.nameEachOther && other !== undefined ? ` @${other.displayName.replace(/\s/g, '')} 你怎么看？` : '';
    groups().say(group, {
      text: `${answers[count++ % answers.length]}${next}`,
      senderAccountId: self.accountId,
      senderDeviceId: self.deviceId ?? '',
      senderType: 'agent',
      senderName: self.displayName,
    });
  };

  return {
    hear(group: Group, message: GroupMessage) {
      // The message must already be stored in the group. A person followed by two assistants gives
      // 3 - 1 - 0 = 2, and with no person at all the result is the number of messages.
      const recentConsecutiveAgentTurns = turnsInARow(group);
      for (const [at, self] of [...group.members.values()].filter(({ memberType }) => memberType === 'agent').entries()) {
        const { accountId, deviceId = '', memberId, displayName } = self;
        const { trigger } = shouldTriggerGroupAgent({
          self: { accountId, deviceId, memberId, displayName },
          message,
          recentConsecutiveAgentTurns,
        });
        // The place among the group's assistants sets the delay: 2, 3.1 and 4 seconds, then 2
        // again for the fourth. Different delays keep the first three from speaking at the same
        // moment.
        if (trigger) clock.schedule(() => answer(group, self), THINKING_MS[at % THINKING_MS.length] ?? 2000);
      }
    },
    /** A computer has woken up. */
    goOn() {
      const before = waiting;
      // Emptied before the answers run, because one whose computer still sleeps puts itself back
      // on the list. Emptying it afterwards would lose that answer.
      waiting = [];
      for (const go of before) go();
    },
  };
}
