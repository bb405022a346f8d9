import { expect, it } from 'vitest';
import { createManualClock } from '../../../../lib/manual-clock';
import { createSeededRandom } from '../../../../lib/random';
import { createWorld } from '../../../../sandbox/world';
import { startPhone } from '../../../../tests/whole-phone';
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
