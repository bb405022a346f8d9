// What one change of the store costs with everything that hangs on it: plans, owners, checks and fifty screens that listen.
import { createStore } from 'zustand/vanilla';
import { buildActions } from '../src/features/control-plane/runtime/actions';
import type { Core } from '../src/features/control-plane/runtime/core';
import { createDefaultRuntimeHost } from '../src/features/control-plane/runtime/host';
import type { RuntimeState } from '../src/features/control-plane/runtime/published-state';
import { createMemoryRuntime } from '../tests/memory-runtime';
import { race, type Benchmark } from './benchmark';

const SUBSCRIBERS = 50;
const ROWS = 200;

interface Subscribable {
  getState(): RuntimeState;
  subscribe(listener: () => void): unknown;
}

/** As screens do: each selects one field and is called when that field is another value. */
function listen(store: Subscribable): { calls: number } {
  const heard = { calls: 0 };
  const fields = Object.keys(store.getState()) as (keyof RuntimeState)[];
  for (let at = 0; at < SUBSCRIBERS; at++) {
    const field = fields[at % fields.length] ?? 'notice';
    let selected = store.getState()[field];
    store.subscribe(() => {
      const next = store.getState()[field];
      if (next === selected) return;
      selected = next;
      heard.calls++;
    });
  }
  return heard;
}

/** The whole runtime, signed in and with a computer. */
async function startApp() {
  let core: Core | undefined;
  const { deps, clock } = createMemoryRuntime();
  const seed = {
    accountUser: { id: 'ann', name: 'Ann', email: '' },
    accountAccessToken: 'access',
    runtimeConfig: {
      environment: 'production',
      accountBaseUrl: 'https://account.test',
      serverBaseUrl: 'https://server.test',
      deviceId: 'pc1',
      pcBaseUrl: '',
      workspacePath: '/one',
    },
  } as const;
  const host = createDefaultRuntimeHost(deps, seed, (given) => {
    core = given;
    return buildActions(given);
  });
  host.start();
  // The phone says which network it is on.
  await clock.settle();
  if (core === undefined) throw new Error('The runtime has not built its services.');
  const { domains, submit } = core;
  return { store: host.store, domains, submit, end: host.dispose };
}

export const benchmark: Benchmark = {
  about: 'one change of the store beside a plain store of the same size',
  async run({ size, report }) {
    const commits = size(1000, 10);
    const notices = (text: string) => Array.from({ length: ROWS }, (_, at) => ({ kind: 'notice', id: `n${at}`, text }) as const);
    const turns = Array.from({ length: 16 }, (_, at) => ({
      activeSessionRows: notices(String(at)),
      activeTailStatus: { active: true, label: String(at) } as const,
    }));
    let turn = 0;
    const next = () => turns[turn++ % turns.length] ?? {};

    const { store, domains, submit, end } = await startApp();
    const plain = createStore<RuntimeState>(store.getState);
    const heard = listen(store);
    const change = () => {
      const fields = next();
      return submit([domains.sessions.update(() => fields)]);
    };

    await change();
    report({ figure: 'subscribers called by a change of two fields', ours: heard.calls, goal: 2 });
    heard.calls = 0;
    let notified = 0;
    const leave = store.subscribe(() => notified++);
    await submit([domains.connection.lifecycle(store.getState().connectionState)]);
    leave();
    report({ figure: 'listeners notified by a change that changes nothing', ours: notified, goal: 0 });

    listen(plain);
    const took = race(
      size(100, 1),
      () => {
        for (let at = 0; at < commits; at++) void change();
      },
      () => {
        for (let at = 0; at < commits; at++) plain.setState(next());
      },
    );
    report({ figure: `milliseconds for ${commits} changes`, ...took, goal: 2.4 });
    end();
  },
};
