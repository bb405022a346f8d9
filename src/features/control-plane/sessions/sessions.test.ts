import { expect, it } from 'vitest';
import { troubles } from '../../../../sandbox/wire/troubles';
import { connectedPhone } from '../../../../tests/whole-phone';

it.each([
  ['performance', 100],
  ['balanced', 400],
  ['saver', 1000],
] as const)('draws streaming text at the beat of the battery: %s', async (level, beat) => {
  const { clock, phone, computer, resting, open } = await connectedPhone();
  const [id = ''] = resting;
  phone.state().setPowerSaveLevel(level);
  await open(id);
  const drawnAt: number[] = [];
  phone.host.store.subscribe(({ activeSessionRows: rows }, before) => {
    const last = rows.at(-1);
    if (rows !== before.activeSessionRows && last?.kind === 'assistant' && last.streaming) drawnAt.push(clock.monotonic());
  });
  await computer.otherDevice.send(id, '详细说说');
  await clock.advance(6000);
  const pauses = drawnAt.slice(1).map((at, index) => at - (drawnAt[index] ?? 0));
  expect(pauses.length).toBeGreaterThan(2);
  expect(Math.min(...pauses)).toBeGreaterThanOrEqual(beat);
  expect(Math.max(...pauses)).toBeLessThan(beat + 60);
});

it('shows the sessions that were looked at last at once, and has let the others go', async () => {
  const { clock, phone, resting, open } = await connectedPhone({ chores: 30 });
  const looked = resting.slice(0, 20);
  for (const id of looked) await open(id);
  const atOnce: string[] = [];
  phone.host.store.subscribe(({ activeSessionId: id, activeSessionRows: rows }, before) => {
    if (id !== null && id !== before.activeSessionId && rows.length > 0) atOnce.push(id);
  });
  for (const id of looked.toReversed()) {
    await phone.finish(phone.state().setActiveSession(id, true));
    await clock.advance(10);
  }
  expect(atOnce).toEqual(looked.slice(4, 19).toReversed());
});

it('has more to show again some seconds after a page of older messages was lost', async () => {
  const { clock, phone, world, open } = await connectedPhone();
  const { id = '' } = phone.state().conversations.find(({ title }) => title === '给灯笼写商品文案') ?? {};
  await open(id);
  world.faults.add(troubles.staleCursor());
  const load = () => phone.answer(phone.state().loadOlderMessages(id));
  expect([await load(), await load()]).toEqual([false, false]);
  await clock.advance(20_000);
  expect(await load()).toBe(true);
});
