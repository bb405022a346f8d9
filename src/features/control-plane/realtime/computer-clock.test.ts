import { expect, it } from 'vitest';
import { HOUR, MINUTE } from '../../../../lib/clock';
import { connectedPhone } from '../../../../tests/whole-phone';

it('learns how far the clocks are apart, and nothing from what has waited on its way', async () => {
  const { clock, phone, kept } = await connectedPhone();
  const { ledger } = phone.services();
  const ahead = () => phone.state().computerAheadMs / MINUTE;
  const hear = (lateMs: number, more: object = { type: 'server.heartbeat' }) => {
    void ledger.cursor()?.acceptFrame({ event: 'message', data: { ts: clock.wall() - lateMs, ...more } });
    return clock.settle();
  };
  await hear(3 * HOUR, { type: 'model.changed', data: {}, seq: 1 });
  await hear(0);
  // The line stands still for 40 s, then all comes at once.
  for (let late = 40_000; late >= 0; late -= 300) {
    await hear(late);
    expect(ahead()).toBe(0);
  }

  // The phone's clock is set.
  kept.ahead = -5 * MINUTE;
  await hear(0);
  expect(ahead()).toBe(5);
  kept.ahead = 5 * MINUTE;
  await clock.advance(3 * MINUTE);
  expect(ahead()).toBeCloseTo(-5);
  await phone.finish(phone.state().connectToDevice('pc-attic'));
  await clock.advance(MINUTE);
  expect(ahead()).toBeCloseTo(-5);
});
