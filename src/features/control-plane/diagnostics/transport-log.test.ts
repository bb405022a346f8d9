import { expect, it } from 'vitest';
import { createManualClock } from '../../../../lib/manual-clock';
import { formatTransportEvent, type TransportEvent } from './model/transport-event';
import { createTransportLog } from './transport-log';

function open(stored: readonly TransportEvent[] = []) {
  const clock = createManualClock(Date.UTC(2027, 4, 1, 8, 30));
  const saved: (readonly TransportEvent[])[] = [];
  const log = createTransportLog({
    clock,
    load: () => Promise.resolve(stored),
    save(events) {
      saved.push(events);
      return Promise.resolve();
    },
  });
  return { clock, saved, ...log, lines: () => log.getTransportEvents().map(formatTransportEvent) };
}

it('folds what repeats within five seconds into one line', async () => {
  const { clock, logTransportEvent: log, lines } = open();
  for (const pause of [0, 1000, 5000]) {
    await clock.advance(pause);
    log('dc', '直连');
  }
  await clock.advance(5001);
  log('dc', '直连');
  log('dc', '直连', false);
  log('conn', '就绪', true);
  log('dc', '直连', false);
  expect(lines()).toEqual([
    '05-01 08:30:11 x 数据通道 直连',
    '05-01 08:30:11 v 连接 就绪',
    '05-01 08:30:11 x 数据通道 直连',
    '05-01 08:30:11 · 数据通道 直连',
    '05-01 08:30:06 · 数据通道 直连 ×3',
  ]);
});

it('saves a burst once, and nothing before the stored lines are back among the new ones', async () => {
  const at = Date.UTC(2027, 4, 1, 8, 30, 1);
  const stored = Array.from({ length: 60 }, (_, index): TransportEvent => ({ at: at - index, kind: 'mode', ok: null, detail: `${index}` }));
  const { clock, saved, logTransportEvent: log, getTransportEvents, hydrateTransportLog } = open(stored);
  log('conn', 'before');
  await clock.advance(2000);
  log('conn', 'after');
  await clock.advance(2000);
  expect(saved).toEqual([]);
  await Promise.all([hydrateTransportLog(), hydrateTransportLog()]);
  for (let number = 0; number < 5; number++) log('ask', `${number}`);
  await clock.advance(2000);
  expect(saved).toEqual([getTransportEvents()]);
  const details = getTransportEvents().map(({ detail }) => detail);
  expect([details.length, details.slice(0, 8), details.at(-1)]).toEqual([60, ['4', '3', '2', '1', '0', 'after', '0', '1'], '53']);
});
