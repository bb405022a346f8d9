// What friends do, and what becomes of their service. Everybody who is signed in on a phone meets it.
import { encodeShareRequestCard } from '../../shared/friends/share-card';
import type { Person } from '../account/people';
import { sendEverything } from '../people/hostile';
import { troubles } from '../wire/troubles';
import type { World } from '../world';
import type { Switch, SwitchKit } from './switch-kit';

const GROUP = 'Friends';

/**
 * Most of these act on the society at the moment of the press; the others put fault rules in force
 * through the kit. People and ties are looked up anew each time, so a press follows whoever is
 * signed in by then.
 */
export function friendSwitches({ account, society }: World, { lasting, once, next, rarely }: SwitchKit): readonly Switch[] {
  const { ties, post, now, manners } = society;
  /** Each person with a phone, and a friend who rather has none. */
  const each = (act: (friend: Person, person: Person) => void) => () => {
    // With nobody signed in the loop is empty, and the press does nothing.
    for (const person of account.people.filter(({ id }) => account.tokens.isSignedIn(id))) {
      const friends = account.people.filter(({ id }) => ties.areFriends(id, person.id));
      // A friend without a phone is preferred, since somebody signed in is also visited by this
      // loop as the receiver. With A signed in and B not, B acts; with both signed in, the first
      // in the account's order does. Without friends nothing happens.
      const friend = friends.find(({ id }) => !account.tokens.isSignedIn(id)) ?? friends[0];
      if (friend !== undefined) act(friend, person);
    }
  };
  return [
    once(
      'friend-writes',
      GROUP,
      'A friend writes',
      each(({ id }, person) => post.write(id, person.id, '晚上一起吃饭吗？')),
    ),
    once(
      'friend-asks',
      GROUP,
      'A friend asks for a computer',
      each(({ id }, person) => post.write(id, person.id, encodeShareRequestCard({ id: `req-${now()}`, reason: '想看看灯架的图纸' }))),
    ),
    once('stranger-asks', GROUP, 'Somebody wants to be a friend', () => {
      for (const { id } of account.people.filter((person) => account.tokens.isSignedIn(person.id))) {
        // Takes the first person who is neither the receiver nor tied to them as a friend or as
        // somebody kept apart. When no such person is left, this receiver is passed over.
        const stranger = account.people.find(
          (person) => person.id !== id && !ties.areFriends(id, person.id) && !ties.areApart(id, person.id),
        );
        if (stranger !== undefined) society.requests.ask(stranger.id, id);
      }
    }),
    once(
      'friend-blocks',
      GROUP,
      'A friend blocks you',
      each(({ id }, person) => {
        // The order of the two counts: the friend comes first, as the one who blocks.
        ties.block(id, person.id);
      }),
    ),
    {
      id: 'friends-answer',
      group: GROUP,
      title: 'They answer also while you are signed in as them',
      // Reads the flag itself and keeps no copy, so the switch also shows a change that was made
      // elsewhere.
      on: () => manners.answerAlways,
      press() {
        manners.answerAlways = !manners.answerAlways;
      },
    },
    lasting('friends-down', GROUP, 'Their service is down', ...troubles.friendsDown()),
    once('friends-lose', GROUP, 'Lose the reply to the next letter or answer', next({ method: 'POST', path: 'friends/', lose: 'reply' })),
    ...[
      once('friends-lose-letter', GROUP, "Lose the computer's next reply about friends", next({ path: '/agent/frends/', lose: 'reply' })),
      once('friends-large', GROUP, 'The next answer has 300 kB', next(troubles.largeAnswer())),
      lasting('friends-enterprise', GROUP, 'The account may not open computers', troubles.restrictedAccount()),
      once(
        'friend-repeats',
        GROUP,
        'The same letter comes twice',
        each(({ id }, person) => {
          // Two separate writes with equal text, not one letter delivered twice.
          for (const text of ['收到了吗？', '收到了吗？']) post.write(id, person.id, text);
        }),
      ),
      once(
        'friend-hostile',
        GROUP,
        'A friend sends everything that could do harm',
        each((friend, person) => {
          sendEverything(society, friend, person.id);
        }),
      ),
    ].map(rarely),
  ];
}
