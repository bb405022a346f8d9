// What can go on in a group.
import { xiaohe } from '../people/who';
import type { World } from '../world';
import type { Switch, SwitchKit } from './switch-kit';

const GROUP = 'Groups';

export function groupSwitches({ account, society, clock }: World, { once, rarely }: SwitchKit): readonly Switch[] {
  const { groups, manners } = society;
  /** The one that was used last, of those who are signed in. */
  const current = () => {
    // The first person signed in, in the account's order. With nobody signed in it is `xiaohe`, so
    // that there is somebody to look up groups for; the group may still be undefined.
    const person = account.people.find(({ id }) => account.tokens.isSignedIn(id))?.id ?? xiaohe;
    return { person, group: groups.of(person)[0] };
  };
  const write = (text: string) => {
    const { group, person } = current();
    // Members carry their account as text, hence `String(person)`. The writer has to be another
    // human: without a group, or with only assistants beside the person, `write` does nothing.
    const other = [...(group?.members.values() ?? [])].find(
      ({ memberType, accountId }) => memberType === 'human' && accountId !== String(person),
    );
    if (group === undefined || other === undefined) return;
    groups.say(group, { text, senderAccountId: other.accountId, senderName: other.displayName, senderType: 'human' });
  };
  // Both the way to cancel the next letter and the state of the switch: undefined means off.
  let stop: (() => void) | undefined;
  const chatter = (count: number) => {
    write(`第 ${count} 句`);
    // Each round schedules the next and replaces `stop`, so it cancels the round that is still to
    // come and not one that has passed.
    stop = clock.schedule(() => {
      chatter(count + 1);
    }, 1000);
  };
  return [
    {
      id: 'group-echo',
      group: GROUP,
      title: 'Assistants name each other',
      on: () => manners.nameEachOther,
      press() {
        manners.nameEachOther = !manners.nameEachOther;
      },
    },
    {
      id: 'group-chatter',
      group: GROUP,
      title: 'A member writes each second',
      on: () => stop !== undefined,
      press() {
        if (stop === undefined) chatter(1);
        else {
          // Cancelling alone would leave the switch on; clearing `stop` turns it off and lets the
          // next press begin again at 1.
          stop();
          stop = undefined;
        }
      },
    },
    once('group-out', GROUP, 'You are taken out of the newest group', () => {
      const { person, group } = current();
      if (group !== undefined) groups.leave(group, person);
    }),
    rarely(
      once('group-large', GROUP, 'Its newest 100 messages have 1 MB', () => {
        // The letter takes 3 bytes in UTF-8: 100 × 3,500 × 3 = 1,050,000 bytes, about 1 MB.
        for (let sent = 0; sent < 100; sent++) write('长'.repeat(3500));
      }),
    ),
  ];
}
