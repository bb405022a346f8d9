import { describe, expect, it, vi } from 'vitest';
import { bindRequestBudget, RequestBudget } from '../../../../lib/request-budget';
import { createMemoryRuntime } from '../../../../tests/memory-runtime';
import { buildActions } from './actions';
import type { Core } from './core';
import { createOrvoRuntime, type RuntimeOptions } from './create-runtime';

function open(options: RuntimeOptions = {}, saved = new Map<string, string>()) {
  let core: Core | undefined;
  const steps: string[] = [];
  const world = createMemoryRuntime(saved);
  const runtime = createOrvoRuntime(
    world.deps,
    {},
    {
      services(given) {
        core = given;
        for (const step of ['link-telemetry', 'network', 'token-refresh'] as const) {
          given.onStart(step, () => {
            steps.push(step);
            return undefined;
          });
        }
        return buildActions(given);
      },
      ...options,
    },
  );
  if (core === undefined) throw new Error('no services');
  return { ...world, runtime, steps, core };
}

describe('a generation', () => {
  it('acts only between its start and its end', () => {
    const { runtime, steps, clock } = open();
    const heard = vi.fn<() => void>();
    runtime.subscribe(heard);
    expect(() => {
      runtime.actions.setFavEditing(true);
    }).toThrow('runtime_not_started');
    runtime.start();
    runtime.actions.setFavEditing(true);
    expect([steps, runtime.getState().favEditing, heard.mock.calls.length]).toEqual([
      ['token-refresh', 'network', 'link-telemetry'],
      true,
      1,
    ]);
    runtime.dispose();
    expect(() => {
      runtime.actions.setFavEditing(false);
    }).toThrow('runtime_disposed');
    expect([runtime.resourceCounts(), clock.pending()]).toEqual([{ subscriptions: 0, timers: 0, phase: 'disposed' }, 0]);
  });

  it('follows the phone, unless it is passive', async () => {
    for (const passive of [false, true]) {
      const { runtime, steps, clock } = open({ passive });
      runtime.start();
      await clock.settle();
      expect(steps.length).toBe(passive ? 1 : 3);
      expect(runtime.getState().networkType).toBe(passive ? 'unknown' : 'wifi');
      runtime.dispose();
    }
  });

  it('refuses a first state that is none', () => {
    const { deps, clock, runtime } = open();
    const { runtimeConfig } = runtime.getState();
    const budget = new RequestBudget(clock, 1000);
    const refused: readonly [object, string][] = [
      [{ runtimeConfig: bindRequestBudget(runtimeConfig, budget) }, 'action_config_cannot_enter_store'],
      [{ selectedDeviceId: 'pc' }, 'selected_device_mirror'],
      [{ colour: 'red' }, 'initial_state_unknown_field:colour'],
    ];
    for (const [seed, code] of refused) expect(() => createOrvoRuntime(deps, seed)).toThrow(code);
    budget.dispose();
  });

  it('stops a resource once in a change, and keeps what was stopped when the change fails', async () => {
    const { core, runtime } = open();
    const stops: string[] = [];
    core.resources.provide('stream', ({ cause }) => {
      stops.push(cause);
      return () => stops.push('released');
    });
    const { domains, submit, resources } = core;
    await submit([domains.connection.failed()], {
      givesUp: 'offline',
      within: () => resources.captureResource('stream', { cause: 'profile', nextPc: null }),
    });
    expect(stops.splice(0)).toEqual(['profile', 'released']);
    const failed = submit([domains.connection.failed({ usable: true })], {
      within() {
        resources.captureResource('stream');
        throw new Error('busy');
      },
    });
    await expect(failed).rejects.toThrow('busy');
    expect(stops).toEqual(['owner', 'released']);
    expect(() => submit([], {})).toThrow('resource_capture_requires_command');
    runtime.dispose();
  });
});

describe('what the phone has saved', () => {
  const session = { accessToken: 'a', refreshToken: 'r', user: { id: 'ann', name: 'Ann', email: '' }, environment: 'production' };
  const start = async (records: Record<string, unknown>) => {
    const saved = new Map(Object.entries(records).map(([key, value]) => [key, typeof value === 'string' ? value : JSON.stringify(value)]));
    const { runtime, clock, deps } = open({}, saved);
    runtime.start();
    await runtime.actions.hydrate();
    await clock.settle();
    return { saved, clock, deps, runtime, state: runtime.getState() };
  };

  it('comes back, but never a computer of its own and never the cloud as the only way', async () => {
    const { saved, state, runtime } = await start({
      'orvo.mobile.runtime-config': { environment: 'prod', deviceId: 'pc', pcBaseUrl: 'http://pc', workspacePath: '/w' },
      'orvo.mobile.account-session': session,
      'orvo.mobile.power-save-level': 'saver',
      'orvo.mobile.diagnostics-unlocked': '1',
      'control-plane.remote-transport-preference.v1': 'tunnel',
      'control-plane.pinned-sessions.v1': ['plans'],
    });
    expect(state).toMatchObject({ hydrated: true, accountUser: { id: 'ann' }, powerSaveLevel: 'saver', diagnosticsUnlocked: true });
    expect(state.runtimeConfig).toMatchObject({ environment: 'production', deviceId: '', workspacePath: '' });
    expect([state.remotePreference, [...state.pinnedSessionIds]]).toEqual(['webrtc', ['plans']]);
    expect(saved.has('control-plane.remote-transport-preference.v1')).toBe(false);
    runtime.dispose();
  });

  it('goes on with the history of the link', async () => {
    const key = 'control-plane.transport-log.v1';
    const { saved, clock, deps, runtime } = await start({ [key]: [{ at: 1, kind: 'conn', ok: null, detail: 'before' }] });
    deps.transportLog.logTransportEvent('conn', 'now');
    await clock.advance(2000);
    expect(JSON.parse(saved.get(key) ?? '')).toMatchObject([{ detail: 'now' }, { detail: 'before' }]);
    runtime.dispose();
  });

  it('drops a login that was made in another environment', async () => {
    const { saved, state, runtime } = await start({
      'orvo.mobile.runtime-config': { environment: 'test' },
      'orvo.mobile.account-session': session,
    });
    expect([state.hydrated, state.accountUser, state.runtimeConfig.environment]).toEqual([true, null, 'test']);
    expect(saved.has('orvo.mobile.account-session')).toBe(false);
    runtime.dispose();
  });
});
