import { expect, it } from 'vitest';
import { judgeStandbyFrame } from './standby-frames';

it.each<readonly [string, object | string, string]>([
  ['ping', { type: 'server.heartbeat', baseline: true, boot: 'b1', seq: 40 }, 'proof'],
  ['ping', { type: 'server.heartbeat', baseline: true, boot: 'b2', seq: 40 }, 'standby_boot_changed'],
  ['ping', { type: 'server.heartbeat', baseline: true, boot: ' b1', seq: 40 }, 'standby_invalid_frame'],
  ['ping', { type: 'server.heartbeat', baseline: true, boot: 'b1' }, 'standby_invalid_frame'],
  ['ping', { type: 'server.heartbeat', seq: 90 }, 'pass'],
  ['message', { type: 'server.connected', baseline: true, boot: 'b2', seq: 40 }, 'pass'],
  ['message', { type: 'message.delta', seq: 45 }, 'pass'],
  ['message', { type: 'message.delta' }, 'standby_unsequenced_business'],
  ['message', { seq: 45 }, 'standby_unsequenced_business'],
  ['message', { type: 'queue.snapshot' }, 'pass'],
  ['message', { type: 'stream.reset', seq: 46 }, 'standby_stream_reset'],
  ['message', '[]', 'standby_invalid_frame'],
  ['message', '{', 'standby_invalid_frame'],
])('%s %j: %s', (event, data, verdict) => {
  expect(judgeStandbyFrame({ event, data: typeof data === 'string' ? data : JSON.stringify(data) }, 'b1')).toBe(verdict);
});
