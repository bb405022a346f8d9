import { expect, it, vi } from 'vitest';
import { fieldsOf } from '../../../../lib/json';
import { createManualClock } from '../../../../lib/manual-clock';
import { createSeededRandom } from '../../../../lib/random';
import { createWorld } from '../../../../sandbox/world';
import { connectedPhone, startPhone } from '../../../../tests/whole-phone';
import { createMemoryHttp } from '../../../platform/http/memory';
import type { Http } from '../../../platform/http/port';

/** Somebody on the way who gives every session another name. */
const renaming = ({ request }: Http, isHonest: () => boolean): Http => ({
  async request(asked) {
    const reply = await request(asked);
    if (isHonest() || !/\/agent\/sessions\?/.test(asked.url)) return reply;
    const body = (await reply.text()).replaceAll(/"title":"[^"]*"/g, '"title":"假名"');
    return createMemoryHttp(() => ({ ...reply, body })).request(asked);
  },
});

/** Lists of sessions leave the computer at once, and arrive when the test says so. */
function holdLists({ request }: Http) {
  let arrive = () => undefined as void;
  const arrival = new Promise<void>((resolve) => {
    arrive = resolve;
  });
  const http: Http = {
    async request(asked) {
      const reply = await request(asked);
      if (/\/agent\/sessions\?/.test(asked.url)) await arrival;
      return reply;
    },
  };
  return { http, arrive };
}

it.each([
  ['pc-studio', 'when the user looks at the history'],
  ['pc-attic', 'when the line begins anew'],
])('names that were changed on their way are right again: %s, %s', async (id) => {
  const clock = createManualClock();
  const world = createWorld({ clock, random: createSeededRandom(1), chores: 3 });
  let isHonest = false;
  const http = renaming(world.http, () => isHonest);
  const phone = startPhone({ ...world, http }, clock);
  const { state } = phone;
  await phone.finish(state().loginToAccount('13800138001', 'Orvo2027'));
  await phone.finish(state().connectToDevice(id));
  const names = () => new Set(state().conversations.map(({ title }) => title));
  expect([...names()]).toEqual(['假名']);

  const { engine, otherDevice } = world.computer(id);
  // The line goes on from here.
  await otherDevice.rename(engine.sessions.all()[0]?.id ?? '', '新名字');
  await clock.advance(1000);
  isHonest = true;
  world.lines.break();
  await clock.advance(3000);
  if (id === 'pc-studio') await state().refreshConversations({ respectTtl: true });
  expect(names().has('假名')).toBe(false);
  phone.host.dispose();
});

it('keeps a session that began while an older computer was asked for its first list', async () => {
  const clock = createManualClock();
  const world = createWorld({ clock, random: createSeededRandom(1), chores: 3 });
  const { http, arrive } = holdLists(world.http);
  const phone = startPhone({ ...world, http }, clock);
  const { state } = phone;
  await phone.finish(state().loginToAccount('13800138001', 'Orvo2027'));
  const connecting = state().connectToDevice('pc-attic');
  await clock.advance(3000);
  const { otherDevice } = world.computer('pc-attic');
  const { id } = fieldsOf(await otherDevice.create('刚开始的'));
  await otherDevice.send(String(id), '你好');
  await clock.advance(500);
  arrive();
  await phone.finish(connecting);
  expect(state().conversations.map(({ title }) => title)).toEqual(['刚开始的', ...Array<unknown>(4).fill(expect.any(String))]);
  phone.host.dispose();
});

it.each([
  ['comes while the computer is asked', 500],
  ['cannot be read for long', 60_000],
])('shows the list of an older computer at once, also when the one that the phone has kept %s', async (_, storageMs) => {
  const { clock, world, phone: before, kept, resting, computer } = await connectedPhone({ computer: 'pc-attic', chores: 3 });
  before.host.dispose();
  await computer.otherDevice.remove(resting[0] ?? '');
  const { http, arrive } = holdLists(world.http);
  const phone = startPhone({ ...world, http }, clock, kept);
  const { snapshots } = phone.deps;
  const { load } = snapshots;
  vi.spyOn(snapshots, 'load').mockImplementation(async (owner, domain, key) => {
    if (domain === 'sessions') await new Promise<void>((resolve) => void clock.schedule(resolve, storageMs));
    return load(owner, domain, key);
  });
  await clock.advance(1000);
  arrive();
  await clock.advance(10);
  expect(phone.state().conversations.map(({ id }) => id)).toEqual(computer.engine.sessions.all().map(({ id }) => id));
  phone.host.dispose();
});
