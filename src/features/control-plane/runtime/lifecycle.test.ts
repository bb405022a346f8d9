import { expect, it, vi } from 'vitest';
import { createManualClock } from '../../../../lib/manual-clock';
import { createRuntimeLifecycle } from './lifecycle';

it('starts by place and releases newest first, every step of it', () => {
  const clock = createManualClock();
  const lifecycle = createRuntimeLifecycle(clock);
  const steps: string[] = [];
  const note = (step: string) => () => {
    steps.push(step);
  };
  const hook = (name: string) => () => {
    steps.push(`start ${name}`);
    return note(`end ${name}`);
  };
  lifecycle.onStart(hook('late'), 2);
  lifecycle.onStart(hook('first'), 0);
  lifecycle.start();
  lifecycle.onStart(hook('at once'));
  lifecycle.own(() => {
    throw new Error('stuck');
  });
  lifecycle.clock.schedule(note('timer'), 10);
  expect(lifecycle.counts()).toEqual({ subscriptions: 4, timers: 1, phase: 'started' });

  const finish = lifecycle.prepareDispose(() => note('retired'));
  expect([lifecycle.disposed, lifecycle.signal.aborted]).toEqual([true, false]);
  lifecycle.own(note('too late'));
  lifecycle.onStart(hook('never'));
  expect(finish).toThrow('runtime_dispose_failed');
  finish();
  lifecycle.dispose();
  expect(steps.join(', ')).toBe('start first, start late, start at once, too late, retired, end at once, end late, end first');
  expect([lifecycle.signal.aborted, lifecycle.counts(), clock.pending()]).toEqual([
    true,
    { subscriptions: 0, timers: 0, phase: 'disposed' },
    0,
  ]);
  for (const refused of [() => lifecycle.start(), () => lifecycle.clock.schedule(note('timer'), 1)]) {
    expect(refused).toThrow('runtime_disposed');
  }
});

it('goes no further once a step has ended or failed the start', () => {
  const after = vi.fn<() => undefined>();
  const ended = createRuntimeLifecycle(createManualClock());
  ended.onStart(() => {
    ended.dispose();
    return undefined;
  });
  ended.onStart(after);
  ended.start();

  const retired = vi.fn<() => void>();
  const failed = createRuntimeLifecycle(createManualClock());
  failed.onStart(() => {
    throw new Error('no catalog');
  });
  failed.onStart(after);
  expect(() => {
    failed.start(() => retired);
  }).toThrow('no catalog');
  expect([failed.disposed, retired.mock.calls.length, after.mock.calls.length]).toEqual([true, 1, 0]);
});
