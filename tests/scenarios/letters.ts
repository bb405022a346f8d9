import { equal, ok } from 'node:assert/strict';
import { fieldsOf } from '../../lib/json';
import { createManualClock } from '../../lib/manual-clock';
import { createSeededRandom } from '../../lib/random';
import { sendEverything } from '../../sandbox/people/hostile';
import { createWorld, type World } from '../../sandbox/world';
import { encodeShareRequestCard } from '../../shared/friends/share-card';
import { deviceKey, personKey } from '../../src/features/friends/model/conversation-key';
import type { LetterRow } from '../../src/features/friends/model/conversation-rows';
import { lacksFriendsService, readCards, readLetters } from '../../src/features/friends/read-conversation';
import { readLetterConversations } from '../../src/features/friends/read-letter-conversations';
import { createTextSender, type Way } from '../../src/features/friends/send-text';
import { createShareCeremony } from '../../src/features/friends/share-ceremony';
import { rememberTry } from '../../src/features/friends/write-once';
import { startPhone } from '../whole-phone';
import type { Scenario } from './scenario';

const xiaohe = { id: '204811', phone: '13800138001', computer: 'pc-studio' };
const mara = { id: '204977', phone: '13800138002', computer: 'pc-nordlicht' };

type Person = typeof mara;

const codeOf = (error: unknown) => fieldsOf(error)['code'];

async function meet(world: World, clock: ReturnType<typeof createManualClock>, me: Person, friend: Person) {
  const { state, answer: ask } = startPhone(world, clock);
  await ask(state().loginToAccount(me.phone, 'Orvo2027'));
  await ask(state().connectToDevice(me.computer));
  const { askBridge, bridgeCommand, askAccount, writeAccount } = state();
  let keys = 0;
  const senderTo = (to: Parameters<typeof createTextSender>[0]['to']) =>
    createTextSender({
      to,
      askBridge,
      bridgeCommand,
      sendCard: (person, text, find) => writeAccount((calls) => calls.sendCard({ to: [person], type: 'text', text }), find),
      readCards: async () => [],
      makeKey: () => `${me.id}-${++keys}`,
      lastTry: rememberTry(),
      isHere: () => true,
    });
  const send = senderTo({ kind: 'person', person: friend.id });
  return {
    state,
    ask,
    askBridge,
    senderTo,
    send: (text: string, way: Way = 'letters') => ask(send(text, way, false)),
    conversations: async () => ask(readLetterConversations(bridgeCommand)),
    read: async (key = personKey(friend.id)) => (await ask(readLetters({ askBridge, bridgeCommand }, key, clock.wall()))).rows,
    cards: async () => readCards(await ask(askAccount((calls) => calls.getCardsWith(friend.id)))),
  };
}

const textsOf = (rows: readonly LetterRow[]) => rows.map((row) => (row.kind === 'text' ? row.text : row.kind));

export const scenario: Scenario = {
  about: 'two people write each other through their computers, and one lets the other use hers until she has had enough',
  async run({ say }) {
    const clock = createManualClock();
    const world = createWorld({ clock, random: createSeededRandom(1), chores: 0 });
    const hers = await meet(world, clock, xiaohe, mara);
    const maras = await meet(world, clock, mara, xiaohe);

    world.faults.add({ path: '/agent/frends/command', times: 1, lose: 'reply' });
    await maras.send('周四发货').catch(() => undefined);
    await maras.send('周四发货');
    equal(textsOf(await hers.read()).filter((text) => text === '周四发货').length, 1);
    say('Mara writes, hears no answer and presses again: one letter');

    await maras.send(encodeShareRequestCard({ id: 'req-1' }));
    const { askBridge } = hers;
    const { openComputer } = hers.state();
    const sharing = createShareCeremony({ askBridge, openComputer, person: mara.id, request: 'req-1', duration: 'month' });
    await hers.ask(sharing.begin('month'));
    equal(await hers.ask(sharing.finish(xiaohe.phone, 'secret-1')), null);
    equal(codeOf(sharing.state().failure?.error), 'auth_failed');
    world.faults.add({ path: '/client/finish', times: 1, lose: 'reply' });
    equal(String(await hers.ask(sharing.finish(xiaohe.phone, 'Orvo2027'))), xiaohe.computer);
    equal(hers.state().transportMode, 'lan-direct');
    const { log } = world;
    for (const secret of ['secret-1', 'Orvo2027', xiaohe.phone]) equal(log.find({ door: 'lan', body: secret }).length, 0);
    equal(log.find({ path: '/client/finish', body: 'Orvo2027', door: 'tunnel' }).length, 1);
    await clock.advance(1000);
    equal((await maras.read()).filter((row) => row.kind === 'result' && row.state === 'approved').length, 1);
    say('林晓禾, at home, opens her computer with the second password, and Mara hears it; none went through the home network in the clear');

    const instruct = maras.senderTo({
      kind: 'device',
      owner: xiaohe.id,
      device: xiaohe.computer,
      key: deviceKey(xiaohe.id, xiaohe.computer),
    });
    await maras.ask(instruct('拼一张样片', 'letters', false));
    const talk = (await maras.conversations()).find(({ device }) => device === xiaohe.computer);
    ok(textsOf(await maras.read(talk?.key)).includes('拼一张样片'));
    await hers.ask(hers.state().friendCommand('block', { peer: mara.id }));
    const refused = await maras.ask(instruct('再来一张', 'letters', false)).then(
      () => 'taken',
      (error: unknown) => codeOf(error),
    );
    equal(refused, 'friend_unavailable');
    say('Mara tells its assistant what to do and finds it among her messages; blocked, she is refused');

    world.society.ties.unblock(Number(xiaohe.id), Number(mara.id));
    world.society.ties.befriend(Number(xiaohe.id), Number(mara.id));
    world.account.tokens.expireAccess();
    ok((await hers.read()).length > 0);
    say('the sign-in has run out: letters all the same');

    const friend = world.account.people.find(({ id }) => String(id) === mara.id);
    ok(friend);
    const asked = log.find().length;
    sendEverything(world.society, friend, Number(xiaohe.id));
    const rows = await hers.read();
    ok(rows.length === 40 && rows.every(({ kind }) => kind === 'text'));
    ok(
      log
        .find()
        .slice(asked)
        .every(({ path }) => !path.includes('evil')),
    );
    say('a friend sends everything that could do harm: it is text');

    await hers.ask(hers.state().connectToDevice('pc-attic'));
    ok(await hers.read().then(() => false, lacksFriendsService));
    await hers.send('在旧电脑上写的', 'cards');
    equal((await hers.cards()).at(-1)?.content, '在旧电脑上写的');
    say('an old computer knows no friends: they write by cards');
  },
};
