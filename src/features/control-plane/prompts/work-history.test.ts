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
