/*
 * Drives the queue with a manual clock and a fake channel whose frames are single letters, so that
 * a string shows the order of sending. Every scheduled run opens a new string in `passes` and
 * `send` appends to the last one, which makes each string one pass. The small limits of 60 bytes
 * in all and 40 for one request let a few characters overflow the queue.
 */
import { expect, it } from 'vitest';
import { createManualClock } from '../../lib/manual-clock';
import { DcPriorityQueue } from './dc-priority-queue';
import { dcSendPriority, type SendPriority } from './dc-send-priority';

function start() {
  const clock = createManualClock();
  const passes: string[] = [];
  let lost = 0;
  const channel = {
    readyState: 'open',
    bufferedAmount: 0,
    send(text: string) {
      // Stands for a channel that fails in the middle of a pass.
      if (text === 'broken') throw new Error('closed');
      passes[passes.length - 1] += text;
    },
  };
  const schedule = (run: () => void, ms: number) =>
    clock.schedule(() => {
      passes.push('');
      run();
    }, ms);
  const queue = new DcPriorityQueue(channel, () => lost++, schedule, { bytes: 60, requestBytes: 40 });
  const add = (count: number, priority: SendPriority) => {
    for (let index = 0; index < count; index++) queue.enqueue(priority, priority.charAt(0), priority);
  };
  return { add, channel, clock, passes, queue, lost: () => lost };
}

// With all three kinds waiting, a pass takes four of each. Bulk frames may use more when others
// are absent: 20 alone go as 12 and 8.
it.each([
  [
    [10, 10, 10],
    ['cccciiiibbbb', 'cccciiiibbbb', 'cciibb'],
  ],
  [
    [6, 0, 6],
    ['ccccbbbbbb', 'cc'],
  ],
  [
    [0, 10, 0],
    ['iiii', 'iiii', 'ii'],
  ],
  [
    [0, 0, 20],
    ['bbbbbbbbbbbb', 'bbbbbbbb'],
  ],
])('sends %j urgent, interactive and bulk frames as %j', async ([control = 0, interactive = 0, bulk = 0], expected) => {
  const { add, clock, passes, queue } = start();
  add(control, 'control');
  add(interactive, 'interactive');
  add(bulk, 'bulk');
  await clock.advance(0);
  expect(passes).toEqual(expected);
  expect([queue.bytes, queue.pending, clock.pending()]).toEqual([0, 0, 0]);
});

it('lets a bulk frame that comes late wait for its turn', async () => {
  const { add, clock, passes, queue } = start();
  add(8, 'control');
  add(8, 'interactive');
  // `flushNow` does not go through `schedule`, so the test opens the string for this pass itself.
  passes.push('');
  queue.flushNow();
  add(1, 'bulk');
  await clock.advance(0);
  expect(passes).toEqual(['cccciiii', 'cccciiiib']);
});

it('waits while the channel is full, and ends when it is lost', async () => {
  const { add, channel, clock, passes, queue, lost } = start();
  channel.bufferedAmount = 262_144;
  add(3, 'control');
  queue.enqueueFirst('probe', 'p', 'control');
  await clock.advance(9);
  // The pass at 0 ms ran but sent nothing, and the next try comes only at 10 ms. By then "p"
  // stands ahead of the frames queued before it.
  expect(passes).toEqual(['']);
  channel.bufferedAmount = 0;
  await clock.advance(1);
  expect(passes).toEqual(['', 'pccc']);

  // 61 bytes break both limits, and the total is the one reported; 41 break only the limit for one
  // request.
  expect(() => queue.enqueue('a', 'x'.repeat(61), 'bulk')).toThrow('rtc_send_queue_full');
  expect(() => queue.enqueue('a', 'x'.repeat(41), 'bulk')).toThrow('rtc_send_queue_request_full');
  // One character but three bytes in UTF-8: `cancel` answers the bytes it freed, then 0 when
  // nothing is left.
  queue.enqueue('a', '漢', 'bulk');
  expect([queue.cancel('a'), queue.cancel('a'), clock.pending()]).toEqual([3, 0, 0]);

  queue.enqueue('a', 'a', 'control');
  queue.enqueue('a', 'broken', 'control');
  queue.enqueue('b', 'b', 'control');
  await clock.advance(0);
  // "a" went out before the failure. The loss is told once, and "b" is dropped rather than kept
  // for later.
  expect([passes.at(-1), lost(), queue.pending]).toEqual(['a', 1, 0]);
  expect(() => queue.enqueue('a', 'a', 'control')).toThrow('rtc_send_queue_closed');
});

it('knows what is urgent by its path', () => {
  // Near misses matter here: "abort" counts only at the end of the path, "uploads" is not
  // "upload/chunk", and a chunk stays bulk even on the urgent health path.
  const frames = [
    { type: 'request', path: '/agent/sessions/s1/abort' },
    { type: 'request', path: '/agent/sessions/s1/subagents/a/abort' },
    { type: 'request', path: '/agent/sessions/s1/abort/now' },
    { type: 'request', path: '/agent/upload/chunk' },
    { type: 'request', path: '/agent/uploads' },
    { type: 'request', path: '/agent/health' },
    { type: 'request_chunk', path: '/agent/health' },
    { type: 'cancel', path: '/agent/asset' },
    { type: 'request', action: 'rtc_commit' },
  ];
  expect(
    frames
      .map(dcSendPriority)
      .map((name) => name.charAt(0))
      .join(''),
  ).toBe('ccibicbcc');
});
