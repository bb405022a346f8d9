import { describe, expect, it } from 'vitest';
import { createManualClock } from './manual-clock';
import { bindRequestBudget, getRequestBudget, RequestBudget } from './request-budget';

const forever = () => new Promise<never>(() => undefined);

describe('a request budget', () => {
  it('ends on the monotonic clock, whatever happens to the wall clock', async () => {
    const clock = createManualClock();
    const budget = new RequestBudget(clock, 5000);
    const work = budget.run(forever).catch((error: unknown) => error);
    clock.jumpWall(365 * 86_400_000);
    await clock.advance(4999);
    expect(budget.diagnostics).toMatchObject({ remainingMs: 1, expired: false, aborted: false });
    clock.jumpWall(-730 * 86_400_000);
    await clock.advance(1);
    expect(await work).toMatchObject({ message: 'request_timeout', name: 'CodedError' });
    expect(budget.signal.reason).toBe(budget.error);
  });

  it('gives its children the earlier deadline and its very own error', async () => {
    const clock = createManualClock();
    const parent = new RequestBudget(clock, 100);
    const long = parent.child([], 1000);
    const short = parent.child([], 10);
    expect([long.monotonicDeadline, long.deadline]).toEqual([parent.monotonicDeadline, parent.deadline]);
    expect(short.monotonicDeadline).toBe(10);
    await clock.advance(100);
    expect(long.error).toBe(parent.error);
    expect(() => parent.child()).toThrow('request_timeout');
  });

  it('passes an owner’s abort on as a cancellation, also one that came first', async () => {
    const clock = createManualClock();
    const owner = new AbortController();
    const budget = new RequestBudget(clock, 100, [null, owner.signal, owner.signal]);
    owner.abort();
    expect(budget.error).toMatchObject({ message: 'request_aborted', name: 'AbortError' });
    await expect(new RequestBudget(clock, 100, [owner.signal]).run(() => 1)).rejects.toThrow('request_aborted');
  });

  it('turns a success that came too late into a time-out, and keeps a failure that came in time', async () => {
    const clock = createManualClock();
    const late = new RequestBudget({ ...clock, schedule: () => () => undefined }, 10);
    await expect(late.run(() => clock.advance(10))).rejects.toThrow('request_timeout');
    await expect(new RequestBudget(clock, 10).run(() => Promise.reject(new Error('refused')))).rejects.toThrow('refused');
  });

  it('lets go of timers and owners when disposed, without ending', () => {
    const clock = createManualClock();
    const owner = new AbortController();
    const budget = new RequestBudget(clock, 0, [owner.signal]);
    expect(budget.remaining()).toBe(1);
    budget.dispose();
    owner.abort();
    expect([clock.pending(), budget.signal.aborted]).toEqual([0, false]);
  });

  it('travels with one copy of a configuration only', () => {
    const budget = new RequestBudget(createManualClock(), 10);
    const config = { deviceId: 'pc' };
    const bound = bindRequestBudget(config, budget);
    expect([getRequestBudget(config), getRequestBudget(bound), getRequestBudget({ ...bound })]).toEqual([undefined, budget, undefined]);
  });
});
