/*
 * Plays one long story through two phones, with a manual clock in place of real waiting. Messages
 * go in over the groups API, the clock is moved past the delays of assistants and neighbours, and
 * the stored messages or members are then read back. The steps build on each other: message
 * positions are counted from the history found at the start, and a manner switched on midway stays
 * on. It depends on the groups, friendships and pending invitation that the sandbox world begins
 * with.
 */
import { expect, it } from 'vitest';
import { createManualClock } from '../../lib/manual-clock';
import { createSeededRandom } from '../../lib/random';
import { pickUpPhone } from '../hand-phone';
import { createWorld } from '../world';

const G = '/api/v1/user/friends/groups';

/**
 * Different calls fill different fields, so all of them are optional.
 */
interface Reply {
  readonly code?: number;
  readonly groupId?: string;
  readonly items?: readonly { readonly [field: string]: unknown }[];
  readonly members?: readonly { readonly displayName: string; readonly memberId: string }[];
}

it('lets people talk in groups, and assistants answer when they are meant', async () => {
  const clock = createManualClock();
  const world = createWorld({ clock, random: createSeededRandom(4), chores: 0 });
  // Takes "METHOD path" in one string, where "POST " with nothing after the space means the groups
  // root. The data envelope is taken off when there is one, and a refusal without it comes back
  // whole, so its code can be checked.
  const ask = async (phone: Awaited<ReturnType<typeof pickUpPhone>>, call: string, body?: object): Promise<Reply> => {
    const [method = '', path = ''] = call.split(' ');
    const { value } = await phone.ask(method, G + path, body);
    const reply = value as Reply & { readonly data?: Reply };
    return reply.data ?? reply;
  };
  const [xiaohe, mara] = [await pickUpPhone(world, 'pc-studio'), await pickUpPhone(world, 'pc-nordlicht')];

  const { items: [samples, tides] = [] } = await ask(xiaohe, 'GET ?limit=50');
  expect([samples, tides]).toMatchObject([
    { name: '月兔灯笼 · 打样小组', lastMessage: { text: '以第 3 页为准' } },
    { name: 'Tide chart lanterns', memberCount: 2 },
  ]);
  const id = String(samples?.['groupId']);
  const messages = async () => (await ask(xiaohe, `GET /${id}/messages?limit=100`)).items ?? [];
  const { members = [] } = await ask(xiaohe, `GET /${id}`);
  const wood = members.find(({ displayName }) => displayName === '木工助手')?.memberId;
  // The group already has a past, so later positions are relative to this count.
  const before = (await messages()).length;

  // One is named, the other one is asleep when it is targeted.
  world.computer('pc-workshop').power.turn(false);
  // Code Bot is meant by the mention in the text, the other assistant by its member id alone.
  await ask(xiaohe, `POST /${id}/messages`, { text: '@CodeBot 再看一遍', targetMemberIds: [wood], senderType: 'human' });
  // Ten seconds outlast the longest thinking time of 4, so the missing answer is due to the
  // sleeping computer.
  await clock.advance(10_000);
  expect((await messages()).slice(before).map(({ senderName }) => senderName)).toEqual(['林晓禾', 'Code Bot']);
  world.computer('pc-workshop').power.turn(true);
  // The person took before + 1, Code Bot before + 2, and the late answer gets before + 3.
  expect((await messages()).at(-1)).toMatchObject({ senderName: '木工助手', senderType: 'agent', seq: before + 3 });

  world.society.manners.nameEachOther = true;
  await ask(xiaohe, `POST /${id}/messages`, { text: '@CodeBot 你先说', targetMemberIds: [], senderType: 'human' });
  await clock.advance(60_000);
  // The second question sits at index before + 3, so the slice starts right after it. Each answer
  // names the other assistant, yet the chain ends after three within the minute.
  expect((await messages()).slice(before + 4).map(({ senderName }) => senderName)).toEqual(['Code Bot', '木工助手', 'Code Bot']);

  const { items: [invite] = [] } = await ask(xiaohe, 'GET /invites');
  const joined = await ask(xiaohe, `POST /invites/${String(invite?.['inviteId'])}/accept`);
  // The first acceptance used the invitation up.
  expect(await ask(xiaohe, `POST /invites/${String(invite?.['inviteId'])}/accept`)).toMatchObject({ code: 40401 });
  await ask(xiaohe, `POST /${joined.groupId}/leave`, {});
  // Asked without the helper to see the raw reply: the HTTP status is 200 and the refusal is in
  // the body's code.
  expect(await xiaohe.ask('GET', `${G}/${joined.groupId}`)).toEqual({ status: 200, value: { code: 40301, message: '你已不在群里' } });

  // Two others are in at once; a third one makes it an invitation for all of them, and who has no phone accepts it.
  const human = (accountId: string) => ({ accountId, memberType: 'human', displayName: '' });
  const made = async (...others: readonly string[]) => {
    const { groupId } = await ask(mara, 'POST ', { name: '夏天', members: others.map(human) });
    // Longer than the 4 seconds after which a neighbour accepts an invitation.
    await clock.advance(5000);
    return (await ask(mara, `GET /${groupId}`)).members?.map(({ displayName }) => displayName);
  };
  expect(await made('204811', '205342')).toEqual(['Mara Lindqvist', '林晓禾', 'Jonas Feld']);
  // Creating a group drops people who are not friends of its creator. Without this tie only two
  // others would remain, and they would join at once.
  world.society.ties.befriend(204_977, 205_130);
  // 林晓禾 has a phone in hand, so nobody accepts for her and she is not among the members.
  expect(await made('204811', '205342', '205130')).toEqual(['Mara Lindqvist', 'Jonas Feld', '周远']);
});
