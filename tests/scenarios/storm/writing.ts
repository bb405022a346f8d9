// Letters and cards to a friend, messages to a group, new groups: pressed again while nobody knows how the last try has ended, each is
// there once.
import { createGroupMaker, createGroupSender } from '../../../src/features/friends/groups';
import { readAccountCard } from '../../../src/features/friends/model/account-card';
import { createTextSender } from '../../../src/features/friends/send-text';
import type { WholePhone } from '../../whole-phone';
import type { Day, Person, Use } from './day';

interface Written {
  readonly text: string;
  readonly by: Person;
  /** Where it stands; with the app that page is gone. */
  readonly on: WholePhone;
  readonly send: () => Promise<unknown>;
  state: 'open' | 'on its way' | 'sent';
}

export function writing({ world, words, phone, user, begin, pick, clock }: Day): Use {
  const all: Written[] = [];
  let keys = 0;

  const press = async (one: Written) => {
    one.state = 'on its way';
    one.state = (await begin(one.text, one.send())) ? 'sent' : 'open';
  };
  const write = (kind: string, senderOf: (by: Person, text: string) => () => Promise<unknown>) => () => {
    const by = user();
    if (by === undefined) return;
    const text = words(kind);
    const one: Written = { text, by, on: phone(), send: senderOf(by, text), state: 'open' };
    all.push(one);
    void press(one);
  };
  const left = () => all.filter(({ state, by, on }) => state === 'open' && by === user() && on === phone());

  const letter = (by: Person, text: string) => {
    const { askBridge, bridgeCommand, askAccount, writeAccount } = phone().state();
    const readCards = async (person: string) =>
      (await askAccount((calls) => calls.getCardsWith(person))).flatMap((card) => readAccountCard(card) ?? []);
    const send = createTextSender({
      to: { kind: 'person', person: by.friend },
      askBridge,
      bridgeCommand,
      sendCard: (person, card, find) => writeAccount((calls) => calls.sendCard({ to: [person], type: 'text', text: card }), find),
      readCards,
      makeKey: () => `key ${++keys}`,
    });
    const way = phone().state().connectionState === 'connected' ? 'letters' : 'cards';
    return () => send(text, way, null);
  };
  const doors = () => ({ ask: phone().state().askAccount, write: phone().state().writeAccount });
  const message = ({ id }: Person, text: string) => {
    const [group] = world.society.groups.of(Number(id));
    const send = createGroupSender({ ...doors(), me: id }, group?.id ?? '');
    return () => send(text, [], undefined);
  };
  const group = ({ id, friend }: Person, name: string) => {
    const make = createGroupMaker({ ...doors(), me: id });
    return () => make(name, [{ accountId: friend, memberType: 'human', displayName: '' }], undefined);
  };

  const countOf = ({ text, by: { id, friend } }: Written) => {
    const { post, cards, groups } = world.society;
    const letters = post.messages(Number(id), `person:${friend}`, { limit: Infinity }).items;
    const found = [
      ...letters.filter((one) => one.direction === 'out' && one.text === text),
      ...cards.between(Number(id), Number(friend)).filter((card) => card.text === text),
      ...groups.all().flatMap(({ name, messages }) => [name, ...messages.map((one) => one.text)].filter((one) => one === text)),
    ];
    return found.length;
  };

  return {
    acts: {
      'writes to a friend': write('信', letter),
      'writes to a group': write('群', message),
      'makes a group': write('组', group),
      'presses again': () => {
        const open = left();
        if (open.length > 0) void press(pick(open));
      },
    },
    async check() {
      for (let tries = 0; tries < 3; tries++) {
        for (const one of left()) void press(one);
        await clock.advance(10_000);
      }
      return all.flatMap((one) => {
        const count = countOf(one);
        return count > 1 || (count === 0 && one.state === 'sent') ? [`${one.text}, ${one.state}, is there ${count} times`] : [];
      });
    },
  };
}
