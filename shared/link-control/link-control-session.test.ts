import { expect, it } from 'vitest';
import { checkDeadline, linkSignalFrame, openLinkSession, receiveLinkFrame } from './link-control-session';

const GRANT_ENDS = 600_000;
const welcome = {
  type: 'ready',
  protocol: '2',
  role: 'phone',
  device_id: 'd1',
  writer_id: 'w1',
  incarnation: 'i1',
  generation: '12',
  instance_id: 's1',
  presence_expires_at: 45_000,
  heartbeat_ms: 15_000,
};
const hear = (session: ReturnType<typeof openLinkSession>, frame: object, now = 1000) =>
  receiveLinkFrame(session, JSON.stringify(frame), now);
const fresh = openLinkSession('d1', GRANT_ENDS, 0);
const ready = hear(fresh, welcome).session;

it.each<[string, object, string | null]>([
  ['as it should', {}, null],
  ['for another phone', { device_id: 'd2' }, 'protocol-mismatch'],
  ['longer than the grant', { presence_expires_at: GRANT_ENDS + 1 }, 'protocol-mismatch'],
  ['with a heart that races', { heartbeat_ms: 999 }, 'protocol-mismatch'],
  ['with a generation that is no number', { generation: '12a' }, 'protocol-mismatch'],
  ['with an error', { type: 'error' }, 'server-error'],
])('is welcomed %s', (_, change, end) => {
  expect(hear(fresh, { ...welcome, ...change }).session.end).toBe(end);
});

it('lives on pings, never longer than its grant, and ends for the right reason', () => {
  expect(checkDeadline(fresh, 10_000).end).toBe('ready-timeout');
  const pinged = hear(ready, { type: 'ping', at: 7 }, 40_000);
  expect([pinged.reply, pinged.session.deadline]).toEqual([{ type: 'pong', at: 7 }, 85_000]);
  expect(checkDeadline(pinged.session, 85_000).end).toBe('lease-expired');
  const last = hear({ ...ready, deadline: GRANT_ENDS }, { type: 'ping' }, GRANT_ENDS - 1).session;
  expect([last.deadline, checkDeadline(last, GRANT_ENDS).end]).toEqual([GRANT_ENDS, 'grant-expired']);
});

it('takes each signal once, and only its own', () => {
  const signal = { type: 'signal', signal_id: 's1', attempt_id: 'a1', payload: { type: 'rtc-answer' } };
  const first = hear(ready, signal);
  expect([first.signal?.payload, hear(first.session, signal).signal]).toEqual([{ type: 'rtc-answer' }, undefined]);
  for (const change of [{ target_writer_id: 'w2' }, { expires_at: 1000 }, { signal_id: 'no name' }])
    expect(hear(ready, { ...signal, ...change }).signal).toBeUndefined();
  expect(hear(hear(ready, { type: 'degraded' }).session, signal).signal).toBeUndefined();
});

it('sends no signal that could not arrive', () => {
  const request = { toDeviceId: 'pc', attemptId: 'a1', signalId: 'a1-1', expiresAt: 9000, payload: {} };
  expect(linkSignalFrame(ready, request, 2000)).toMatchObject({ text: expect.stringContaining('"generation":"12"') as string });
  expect(linkSignalFrame(fresh, request, 2000)).toEqual({ refused: 'not-ready' });
  expect(linkSignalFrame(ready, request, 45_000)).toEqual({ refused: 'lease-expired' });
  expect(linkSignalFrame(ready, { ...request, payload: { long: 'x'.repeat(49_152) } }, 2000)).toEqual({ refused: 'invalid-signal' });
});
