import { expect, it } from 'vitest';
import { countQueue, type CountingChannel } from './count-queue';

it('counts what still waits in a channel that tells only what has left', () => {
  const target = new EventTarget();
  const native = Object.assign(target, { readyState: 'open', bufferedAmount: 0, bufferedAmountLowThreshold: 0, send() {}, close() {} });
  const channel = countQueue(native as unknown as CountingChannel);
  const leave = (bytes: number) => {
    native.bufferedAmount = bytes;
    target.dispatchEvent(new Event('bufferedamountlow'));
  };
  channel.send('你好');
  channel.send('abc');
  expect(channel.bufferedAmount).toBe(9);
  leave(6);
  expect(channel.bufferedAmount).toBe(3);
  leave(3);
  leave(40);
  expect(channel.bufferedAmount).toBe(0);
});
