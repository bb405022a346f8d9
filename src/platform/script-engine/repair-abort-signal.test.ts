import { expect, it } from 'vitest';
import { repairAbortSignal } from './repair-abort-signal';

/** The phone's own classes: an abort without a reason. */
async function phoneClasses() {
  const name = 'abort-controller/dist/abort-controller.js';
  const { AbortController, AbortSignal } = (await import(name)) as typeof globalThis;
  return { AbortController, AbortSignal };
}

it('gives the phone’s aborts a reason, before the listeners hear of it', async () => {
  const phone = await phoneClasses();
  repairAbortSignal(phone);
  const controller = new phone.AbortController();
  const { signal } = controller;
  signal.throwIfAborted();
  const heard: unknown[] = [signal.reason];
  signal.addEventListener('abort', () => heard.push(signal.reason));
  const reason = new Error('request_timeout');
  controller.abort(reason);
  controller.abort(new Error('too late'));
  expect(heard).toEqual([undefined, reason]);
  expect(() => {
    signal.throwIfAborted();
  }).toThrow(reason);
  const silent = new phone.AbortController();
  silent.abort();
  expect(silent.signal.reason).toMatchObject({ name: 'AbortError' });
});

it('leaves an engine that has reasons as it is', () => {
  const { abort } = AbortController.prototype;
  repairAbortSignal(globalThis);
  expect(AbortController.prototype.abort).toBe(abort);
});
