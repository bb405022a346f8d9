import { expect, it } from 'vitest';
import { connectedPhone, startPhone } from '../../../../tests/whole-phone';
import { createStorageProcess } from '../../../platform/storage-faults';

const isHistory = (key: string) => key.includes('work-history');

it.each([
  ['cannot be read', false],
  ['holds nonsense', true],
])('keeps no prompt from going out when the kept history %s', async (_, isDamaged) => {
  const { clock, phone, world, kept, resting } = await connectedPhone();
  const [id = ''] = resting;
  const { texts } = kept;
  await phone.answer(phone.state().sendPrompt(id, '你好'));
  await clock.advance(20_000);
  phone.host.dispose();
  const keys = [...texts.keys()].filter(isHistory);
  expect(keys).toHaveLength(1);
  if (isDamaged) for (const key of keys) texts.set(key, (texts.get(key) ?? '').replace('"cursor"', '"other"'));

  const process = createStorageProcess(({ kind, key }) => (!isDamaged && kind === 'read' && isHistory(key) ? 'fail' : undefined));
  const next = startPhone(world, clock, kept, process);
  await clock.advance(3000);
  expect(await next.answer(next.state().sendPrompt(id, '再来一次'))).toBeUndefined();
});

it('keeps nothing of sessions that are deleted, here or elsewhere', async () => {
  const { clock, phone, computer, kept, resting } = await connectedPhone();
  const [here = '', elsewhere = '', left = ''] = resting;
  const idsOf = async () => Object.keys((await phone.answer(phone.state().loadWorkHistory()))?.sessions ?? {});
  await phone.answer(phone.state().readWorkHistory({}, new AbortController().signal));
  expect(await idsOf()).toEqual(expect.arrayContaining([here, elsewhere, left]));

  await phone.answer(phone.state().deleteSession(here));
  await computer.otherDevice.remove(elsewhere);
  await clock.advance(2000);
  expect(await idsOf()).toContain(left);
  const disk = [...kept.texts].flatMap(([key, text]) => (isHistory(key) ? text : [])).join();
  expect(disk).toContain(left);
  for (const id of [here, elsewhere]) expect(disk).not.toContain(id);
});
