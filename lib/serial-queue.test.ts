import { expect, it } from 'vitest';
import { createKeyedQueue, createSerialQueue } from './serial-queue';

it('runs work in order, each key by itself, and goes on after a failure', async () => {
  const steps: string[] = [];
  const step = (name: string, ticks: number) => async () => {
    for (let tick = 0; tick < ticks; tick++) await Promise.resolve();
    steps.push(name);
  };
  const queue = createSerialQueue();
  const failed = queue.run(() => Promise.reject(new Error('full')));
  void queue.run(step('slow', 9));
  void queue.run(step('quick', 0));
  await expect(failed).rejects.toThrow('full');
  await queue.idle();
  const keyed = createKeyedQueue<string>();
  await Promise.all([keyed.run('a', step('a1', 30)), keyed.run('a', step('a2', 0)), keyed.run('b', step('b', 0))]);
  expect(steps).toEqual(['slow', 'quick', 'b', 'a1', 'a2']);
});
