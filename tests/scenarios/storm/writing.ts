// Letters and cards to a friend, messages to a group, new groups: pressed again while nobody knows how the last try has ended, each is
// there once, also when the app has ended in between.
import { createGroupMaker, createGroupSender } from '../../../src/features/friends/groups';
import { readAccountCard } from '../../../src/features/friends/model/account-card';
import { createTextSender } from '../../../src/features/friends/send-text';
import type { LastTry } from '../../../src/features/friends/write-once';
import { createWriting, type Writing } from '../../../src/features/friends/writing';
import type { WholePhone } from '../../whole-phone';
import type { Day, Person, Use } from './day';

/** Sends the text as the phone stands now. */
type Send = (text: string) => Promise<unknown>;

interface Written {
  readonly text: string;
  readonly by: Person;
  /** One try after another. */
  readonly press: () => Promise<unknown>;
  /** Null: on whatever the phone has kept. Else with that run of the app it is gone. */
  readonly on: WholePhone | null;
  state: 'open' | 'sent' | { readonly onItsWayFrom: WholePhone };
}

export function writing({ world, words, phone, user, begin, pick, clock }: Day): Use {
  const all: Written[] = [];
  const boxes = new WeakMap<WholePhone, Map<string, Writing>>();
  let keys = 0;

  /** Where the text is written. After a restart it holds what the phone has kept. */
  const boxOf = (text: string, owner: string) => {
    const open = boxes.get(phone()) ?? new Map<string, Writing>();
    boxes.set(phone(), open);
    const box = open.get(text) ?? createWriting({ drafts: phone().deps.drafts, owner, key: text });
    open.set(text, box);
    return box;
  };
  const press = async (one: Written) => {
    one.state = { onItsWayFrom: phone() };
    one.state = (await begin(one.text, one.press())) ? 'sent' : 'open';
  };
  const add = (one: Omit<Written, 'state'>) => {
    const written: Written = { ...one, state: 'open' };
    all.push(written);
    void press(written);
  };
  const write = (kind: string, towards: (by: Person) => (lastTry: LastTry) => Send) => () => {
    const by = user();
    if (by === undefined) return;
    const senderOf = towards(by);
    const text = words(kind);
    boxOf(text, by.id).write(text);
    add({
      text,
      by,
      on: null,
      async press() {
        const box = boxOf(text, by.id);
        await box.loaded;
        if (box.store.getState().text !== text) throw new Error('it was not kept');
        await box.send(senderOf(box.lastTry));
      },
    });
  };
  /** What was on its way when the app ended may be pressed once more. */
  const isOpen = ({ state }: Written) => state === 'open' || (state !== 'sent' && state.onItsWayFrom !== phone());
  const left = () => all.filter((one) => isOpen(one) && one.by === user() && (one.on === null || one.on === phone()));

  const letter =
    ({ friend }: Person) =>
    (lastTry: LastTry): Send => {
      const { askBridge, bridgeCommand, askAccount, writeAccount, connectionState } = phone().state();
      const readCards = async (person: string) =>
        (await askAccount((calls) => calls.getCardsWith(person))).flatMap((card) => readAccountCard(card) ?? []);
      const send = createTextSender({
        to: { kind: 'person', person: friend },
        askBridge,
        bridgeCommand,
        sendCard: (person, card, find) => writeAccount((calls) => calls.sendCard({ to: [person], type: 'text', text: card }), find),
        readCards,
        makeKey: () => `key ${++keys}`,
        lastTry,
      });
      return (text) => send(text, connectionState === 'connected' ? 'letters' : 'cards', false);
    };
  const doors = () => ({ ask: phone().state().askAccount, write: phone().state().writeAccount });
  const message = ({ id }: Person) => {
    const [group] = world.society.groups.of(Number(id));
    return (lastTry: LastTry): Send => {
      const send = createGroupSender({ ...doors(), me: id }, group?.id ?? '', lastTry);
      return (text) => send(text, [], false);
    };
  };
  const makeGroup = () => {
    const by = user();
    if (by === undefined) return;
    const name = words('组');
    const make = createGroupMaker({ ...doors(), me: by.id });
    add({ text: name, by, on: phone(), press: () => make(name, [{ accountId: by.friend, memberType: 'human', displayName: '' }], false) });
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
      'makes a group': makeGroup,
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
        return count > 1 || (count === 0 && one.state === 'sent')
          ? [`${one.text}${one.state === 'sent' ? ', sent,' : ''} is there ${count} times`]
          : [];
      });
    },
  };
}
