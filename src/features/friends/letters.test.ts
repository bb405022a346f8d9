import { expect, it } from 'vitest';
import { connectedPhone } from '../../../tests/whole-phone';

it.each([
  ['over the next direct line', true, [{ status: 'fulfilled' }, 1]],
  ['nowhere without one', false, [{ status: 'rejected', reason: { code: 'direct_only_unavailable' } }, 0]],
])('what the cloud must not read goes %s when its own is lost that very moment', async (_, isBack, expected) => {
  const { phone, world, clock } = await connectedPhone();
  world.faults.add({ door: 'lan', lose: 'request' });
  world.lines.break();
  await clock.advance(12_000);
  expect(phone.state().transportMode).toBe('webrtc');

  if (!isBack) world.faults.add({ path: 'rtc', answer: { status: 503 } });
  world.computer('pc-studio').direct.cut();
  const letter = { to: '204977', text: '秘密', idempotencyKey: 'one' };
  const outcome = await phone.finish(phone.state().bridgeCommand('send', letter, true));
  const sent = world.log.find({ body: letter.text });
  expect([outcome, sent.length]).toMatchObject(expected);
  expect(sent.filter(({ door }) => door !== 'channel')).toEqual([]);
});
