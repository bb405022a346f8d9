import { expect, it } from 'vitest';
import { createManualClock } from '../../../../lib/manual-clock';
import { createHydration, type HydrationAttempt } from './hydration';

function open({ appStartedAgo = 0 } = {}) {
  const clock = createManualClock();
  const state = {
    hydrated: false,
    hydrationError: null as string | null,
    selectedDeviceId: null as string | null,
    connectionState: 'error' as const,
  };
  const world = { login: 1, foreground: true, tell: () => undefined as void };
  const attempts: number[] = [];
  let prepare = (_attempt: HydrationAttempt): Promise<void> => Promise.reject(new Error('unreadable'));
  const hydration = createHydration({
    clock,
    signal: new AbortController().signal,
    timing: {},
    gates: { nativeStartedAt: () => clock.wall() - appStartedAgo, nativeStartedClock: () => undefined },
    canRecover: () => world.foreground,
    login: () => world.login,
    read: () => state,
    subscribe(listener) {
      world.tell = listener;
      return () => undefined;
    },
    prepare(attempt) {
      attempts.push(clock.monotonic());
      state.hydrationError = null;
      return prepare(attempt);
    },
    reportFailure(text) {
      state.hydrationError = text;
    },
  });
  return {
    clock,
    state,
    world,
    hydration,
    attempts,
    respond(next: typeof prepare) {
      prepare = next;
    },
  };
}

const never = () => new Promise<void>(() => undefined);

it('tries four times with growing pauses, and then only when the user asks', async () => {
  const { clock, state, hydration, attempts } = open();
  await hydration.hydrate();
  expect(state.hydrationError).toBe('本机数据暂时无法读取，正在重新读取。');
  await clock.advance(60_000);
  expect(attempts).toEqual([0, 200, 600, 1400]);
  expect(state.hydrationError).toBe('本地数据读取重试已结束，请重新读取。');
  await hydration.hydrate();
  expect(attempts.length).toBe(4);
  await Promise.all([hydration.hydrate(true), hydration.hydrate(true)]);
  expect(attempts.length).toBe(5);
});

it('has five seconds for each attempt, counted from the start of the app and from the last failure', async () => {
  const late = open({ appStartedAgo: 5001 });
  late.respond(never);
  await late.hydration.hydrate();
  expect([late.state.hydrationError, late.attempts]).toEqual(['应用未能在5秒内准备，正在重新读取。', []]);
  await late.clock.advance(4999);
  expect(late.attempts).toEqual([200]);
  await late.clock.advance(1 + 400);
  expect(late.attempts).toEqual([200, 5400]);
});

it.each([
  ['says nothing of a start that was late when nothing is left to wait for', null, null],
  ['says that the way to the chosen computer is late', 'pc', '应用未能在5秒内准备，请重试。'],
])('%s', async (_, selectedDeviceId, told) => {
  const { clock, state, hydration, attempts, respond } = open();
  respond(() => {
    Object.assign(state, { hydrated: true, selectedDeviceId });
    return never();
  });
  void hydration.hydrate();
  await clock.advance(60_000);
  expect([state.hydrationError, attempts.length]).toEqual([told, 1]);
});

it('says nothing and tries nothing again after a login', async () => {
  const { clock, state, world, hydration, attempts, respond } = open();
  respond(never);
  const started = hydration.hydrate();
  await clock.settle();
  world.login++;
  world.tell();
  await started;
  await clock.advance(60_000);
  expect([state.hydrationError, attempts.length, clock.pending()]).toEqual([null, 1, 0]);
});

it('waits while the app is in the background and goes on when it returns', async () => {
  const { clock, state, world, hydration, attempts, respond } = open();
  world.foreground = false;
  await hydration.hydrate();
  await clock.advance(60_000);
  expect(attempts.length).toBe(1);
  respond(() => {
    state.hydrated = true;
    return Promise.resolve();
  });
  await hydration.resumeForeground();
  expect([attempts.length, state.hydrated]).toEqual([2, true]);
});
