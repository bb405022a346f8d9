import { deepEqual, equal, ok, rejects } from 'node:assert/strict';
import { createManualClock, type ManualClock } from '../../lib/manual-clock';
import { createSeededRandom } from '../../lib/random';
import { mara, xiaohe, zhou } from '../../sandbox/people/who';
import { createWorld, type World } from '../../sandbox/world';
import { createGroupMaker, createGroupSender, readGroupLists, readGroupTalk, type GroupTalk } from '../../src/features/friends/groups';
import { rememberTry } from '../../src/features/friends/write-once';
import { startPhone } from '../whole-phone';
import type { Scenario } from './scenario';

const phones = { [xiaohe]: '13800138001', [mara]: '13800138002' };

async function meet(world: World, clock: ManualClock, person: keyof typeof phones) {
  const me = String(person);
  const { state, answer: wait } = startPhone(world, clock);
  await wait(state().loginToAccount(phones[person], 'Orvo2027'));
  const { askAccount: ask, writeAccount: write } = state();
  const writer = { ask, write, me, isHere: () => state().accountUser?.id === me };
  return {
    wait,
    lists: () => wait(readGroupLists(ask)),
    create: createGroupMaker(writer),
    open(id: string) {
      const send = createGroupSender(writer, id, rememberTry());
      let talk: GroupTalk | null = null;
      return {
        async read() {
          talk = await wait(readGroupTalk(ask, id, talk));
          return talk;
        },
        send: (text: string, targets: readonly string[] = []) =>
          wait(send(text, targets, talk?.messages.every((message) => message.text !== text) === true)),
      };
    },
  };
}

const linesOf = ({ messages }: GroupTalk) => messages.map(({ senderName, text }) => `${senderName}: ${text}`);

export const scenario: Scenario = {
  about: 'people and assistants in one conversation: who answers whom, and what becomes of a lost answer',
  async run({ say }) {
    const clock = createManualClock();
    const world = createWorld({ clock, random: createSeededRandom(1), chores: 0 });
    const hers = await meet(world, clock, xiaohe);
    const maras = await meet(world, clock, mara);
    const people = [mara, zhou].map((id) => ({ accountId: String(id), memberType: 'human' as const, displayName: '' }));

    const { groups } = await hers.lists();
    world.faults.add({ path: '/friends/groups', method: 'POST', times: 1, lose: 'reply' });
    const made = await hers.wait(hers.create('夏天', people, true));
    const [newest, ...others] = (await maras.lists()).groups;
    deepEqual([newest?.groupId, newest?.memberCount, others.filter(({ name }) => name === '夏天')], [made, 3, []]);
    const [summer, marasSummer] = [hers.open(made), maras.open(made)];
    await summer.read();
    await marasSummer.send('周四发货');
    deepEqual(linesOf(await summer.read()), ['Mara Lindqvist: 周四发货']);
    say('林晓禾 makes a group and hears no answer: there is one, Mara finds it and writes');

    const samples = hers.open(groups[0]?.groupId ?? '');
    const before = await samples.read();
    equal(await samples.read(), before);
    const bot = before.members.find(({ displayName }) => displayName === 'Code Bot');
    ok(bot);
    await samples.send('再看一遍', [bot.memberId]);
    await clock.advance(10_000);
    const after = await samples.read();
    deepEqual(
      after.messages.slice(before.messages.length).map(({ senderName }) => senderName),
      ['林晓禾', 'Code Bot'],
    );
    ok(before.messages.every((message, at) => message === after.messages[at]));
    say('the assistant that is meant answers, the other one keeps silent; what was there stays as it was');

    world.faults.add({ path: '/messages', times: 2, lose: 'reply' });
    await rejects(samples.send('以第 3 页为准吗'));
    await samples.send('以第 3 页为准吗');
    equal(linesOf(await samples.read()).filter((line) => line.endsWith('以第 3 页为准吗')).length, 1);
    say('the answer to a message is lost, and the look after it, too; pressed again it is there once');

    world.society.manners.nameEachOther = true;
    const { length } = (await samples.read()).messages;
    await samples.send('@CodeBot 你先说');
    await clock.advance(60_000);
    deepEqual(
      (await samples.read()).messages.slice(length + 1).map(({ senderName }) => senderName),
      ['Code Bot', '木工助手', 'Code Bot'],
    );
    say('two assistants name each other: three turns, then silence');

    for (const group of world.society.groups.of(xiaohe)) if (group.id === made) world.society.groups.leave(group, xiaohe);
    await rejects(summer.send('还在吗'), { text: '你已不在群里' });
    await rejects(summer.read(), { text: '你已不在群里' });
    say('taken out of a group, she is told so');
  },
};
