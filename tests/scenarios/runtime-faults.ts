/*
 * Breaks the store of a running host on purpose and watches what the host puts in its place.
 * `openHost` builds a host on a memory runtime and keeps a handle, `inside`, to the core of the
 * current generation, together with a log of stopped and released resources. `fault` makes the
 * next store change throw, and `holdSaves` keeps a save from finishing. The three stories use
 * these to check the limit on automatic restarts, the order in which a computer is left, and the
 * fate of saves begun by a replaced generation. Each opens a host of its own, so they do not
 * depend on one another.
 */
import assert from 'node:assert/strict';
import { buildActions } from '../../src/features/control-plane/runtime/actions';
import type { Core } from '../../src/features/control-plane/runtime/core';
import { GIVEN_UP, RESOURCES } from '../../src/features/control-plane/runtime/given-up';
import { createDefaultRuntimeHost } from '../../src/features/control-plane/runtime/host';
import { createMemoryRuntime } from '../memory-runtime';
import type { Scenario, Stage } from './scenario';

const user = { id: 'ann', name: 'Ann', email: '' };
const tokens = { accessToken: 'access', refreshToken: 'refresh' };

/** A host whose generations can be reached from inside, and whose next change of the store can be made to fail half way. */
function openHost() {
  const world = createMemoryRuntime();
  const { clock } = world;
  // Outlives the generations: the builder below sets `core` anew for each one. Whoever needs the
  // core of an earlier generation has to take it before the fault.
  const inside = { failNext: false, steps: [] as string[], core: undefined as unknown as Core };
  let slowSave = Promise.resolve();
  const storage = {
    ...world.deps.storage,
    // `slowSave` is read when a save is called, so `holdSaves` affects the saves that reach this
    // point after it.
    saveLastAlive: (at: number) => slowSave.then(() => world.deps.storage.saveLastAlive(at)),
  };
  const host = createDefaultRuntimeHost({ ...world.deps, storage }, {}, (core) => {
    inside.core = core;
    core.subscribe(() => {
      if (!inside.failNext) return;
      // Cleared before the throw, so that one fault breaks one generation and its replacement can
      // start undisturbed.
      inside.failNext = false;
      throw new Error('the store stopped half way');
    });
    for (const name of RESOURCES) {
      // Giving up a resource has two steps: the outer function stops it, the returned one releases
      // it. Steps with the cause `end` are not logged.
      core.resources.provide(name, ({ cause }) => {
        if (cause !== 'end') inside.steps.push(`stop ${name}`);
        return () => {
          if (cause !== 'end') inside.steps.push(`release ${name}`);
        };
      });
    }
    return buildActions(core);
  });
  host.start();
  const state = host.store.getState;
  return {
    ...world,
    host,
    inside,
    state,
    async fault() {
      inside.failNext = true;
      // Any real change of the store would do. Negating the current value makes sure that it is
      // one, also after a restart.
      state().setFavEditing(!state().favEditing);
      await clock.settle();
    },
    holdSaves() {
      // The promise runs its function at once, so `go` is already the real release when it is
      // returned.
      let go = () => undefined as void;
      slowSave = new Promise((resolve) => {
        go = resolve;
      });
      return go;
    },
  };
}

async function survivesFaults({ say }: Stage) {
  const { host, state, clock, fault } = openHost();
  await state().hydrate();
  // Pinned and saved before the first fault. Each later generation can have it only from storage,
  // which is how the checks tell a full restart from an empty one.
  state().togglePinnedSession('plans');
  await clock.settle();

  for (const restarts of [1, 2, 3]) {
    await fault();
    // Generations count from 1, so the first fault leads to generation 2 with one automatic
    // restart.
    assert.deepEqual(host.diagnostics(), { generation: restarts + 1, automaticRestarts: restarts, exhausted: false, disposed: false });
    assert.deepEqual([state().hydrated, [...state().pinnedSessionIds]], [true, ['plans']]);
    say(`fault ${restarts}: replaced by a full generation, the pinned session is still there`);
  }

  await fault();
  const { hydrated, connectionState, connectionFence, error, pinnedSessionIds } = state();
  assert.deepEqual(
    [hydrated, connectionState, connectionFence, error, [...pinnedSessionIds]],
    [true, 'error', 'manual_recovery', '内容可看，点此重新连接', ['plans']],
  );
  assert.equal(host.diagnostics().exhausted, true);
  say(`fault 4: passive, saved data and the notice "${error}"`);

  await fault();
  // The same refusal comes in two forms: an action without a promise throws, and one with a
  // promise rejects.
  assert.throws(() => {
    state().setRailDragging(true);
  }, /default_runtime_unavailable/);
  await assert.rejects(state().toggleDiagnosticsUnlocked(), /default_runtime_unavailable/);
  assert.deepEqual([...state().pinnedSessionIds], ['plans']);
  say('fault 5: unavailable, the last state stays on screen and actions are refused');

  // Taken from the state after the fifth fault: `connect` still works there, and it also clears
  // `exhausted`.
  const { connect } = state();
  await connect();
  assert.deepEqual([host.diagnostics().exhausted, state().hydrated, state().error], [false, true, null]);
  say('connect(): a full generation runs again');

  host.dispose();
  await clock.advance(5000);
  assert.equal(clock.pending(), 0);
}

async function leavesComputersInOrder({ say }: Stage) {
  const { host, inside, clock } = openHost();
  const { submit, domains, runtimeConfigDefaults } = inside.core;
  const choose = (deviceId: string) => submit([domains.device.restoreSelection({ deviceId, pcBaseUrl: '' })]);
  await submit([domains.account.acceptSession(tokens, user, runtimeConfigDefaults)]);
  await choose('studio');
  // The first choice may have given up things as well; what counts is the change from one computer
  // to the next.
  inside.steps.length = 0;
  await choose('laptop');

  const stopped = inside.steps.filter((step) => step.startsWith('stop'));
  // This cut holds only if all stops come before the first release. With stop a, release a, stop
  // b, release b, two stops are counted, and the rest begins with "stop b", which fails the
  // comparison.
  const released = inside.steps.slice(stopped.length);
  const given: readonly string[] = [...GIVEN_UP.computer, 'protection'];
  // The expected order is that of `RESOURCES`, whatever the order in `GIVEN_UP`.
  const order = RESOURCES.filter((name) => given.includes(name));
  assert.equal(stopped.length, order.length);
  assert.deepEqual(
    released,
    order.map((name) => `release ${name}`),
  );
  say(`another computer: everything stops first, then ${released.join(', ')}`);
  host.dispose();
  await clock.settle();
}

async function keepsRetiredSavesOut({ say }: Stage) {
  const { host, inside, saved, holdSaves, fault, clock } = openHost();
  const go = holdSaves();
  const retired = inside.core.deps.storage;
  const first = retired.saveLastAlive(1);
  const queued = retired.saveLastAlive(2);
  // The refusal comes during `fault`, before anybody awaits `queued`. Without this handler, Node
  // would report an unhandled rejection.
  queued.catch(() => undefined);
  await fault();
  // Read from `inside` again, as the fault has put a new core there; `retired` still points to the
  // old storage.
  const next = inside.core.deps.storage.saveLastAlive(3);
  go();
  await first;
  await assert.rejects(queued, { name: 'AbortError', message: 'runtime_storage_owner_retired' });
  await next;
  assert.equal(saved.get('orvo.mobile.last-alive'), '3');
  say('a save that a retired generation still had in line is refused, the next one runs');
  host.dispose();
  await clock.settle();
}

export const scenario: Scenario = {
  about: 'the store fails half way, again and again, and the app goes on',
  async run(stage) {
    await survivesFaults(stage);
    await leavesComputersInOrder(stage);
    await keepsRetiredSavesOut(stage);
  },
};
