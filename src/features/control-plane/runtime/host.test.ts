import { expect, it, vi } from 'vitest';
import { createMemoryRuntime } from '../../../../tests/memory-runtime';
import { buildActions } from './actions';
import type { Core } from './core';
import { createDefaultRuntimeHost } from './host';

const computer = { deviceId: 'pc', pcBaseUrl: '' };

/** A host with a chosen computer, whose loading of saved data the test decides. */
async function open() {
  const calls: string[] = [];
  const world = { canLoad: true, canBuild: true, core: undefined as unknown as Core };
  const { deps, clock } = createMemoryRuntime();
  let faulty = false;
  const services = (core: Core) => {
    if (!world.canBuild) throw new Error('no service');
    world.core = core;
    core.subscribe(() => {
      if (faulty) throw new Error('half written');
    });
    return {
      ...buildActions(core),
      async hydrate(force = false) {
        calls.push(`hydrate ${force}`);
        await Promise.resolve();
        if (world.canLoad) await core.submit([core.domains.hydration.ready()]);
      },
      async connect() {
        calls.push('connect');
        await Promise.resolve();
      },
    };
  };
  const host = createDefaultRuntimeHost(deps, {}, services);
  host.start();
  const { submit, domains } = world.core;
  await submit([domains.device.restoreSelection(computer), domains.hydration.ready()]);
  return {
    host,
    world,
    clock,
    heard: () => calls.splice(0).join(', '),
    fault() {
      faulty = true;
      void world.core.submit([world.core.domains.ui.set({ favEditing: true })]);
      faulty = false;
    },
  };
}

it('loads saved data after a fault and connects again, with the same actions as before', async () => {
  const { host, clock, heard, fault } = await open();
  const first = host.store.getInitialState();
  const listener = vi.fn<() => void>();
  host.store.subscribe(listener);
  const leave = host.store.subscribe(listener);
  fault();
  expect(host.store.getState()).toMatchObject({ selectedDeviceId: 'pc', connectionState: 'connecting' });
  await clock.settle();
  expect(heard()).toBe('hydrate true, connect');
  expect([host.store.getState().connect === first.connect, host.store.getInitialState() === first]).toEqual([true, true]);
  const told = listener.mock.calls.length;
  leave();
  host.store.getState().setRailDragging(true);
  expect(listener.mock.calls.length).toBe(told);
  host.dispose();
  expect(() => {
    first.setRailDragging(false);
  }).toThrow('default_runtime_disposed');
});

it('runs what the user asked for last once saved data is there, and says when it is not', async () => {
  const { host, world, clock, heard, fault } = await open();
  world.canLoad = false;
  fault();
  await clock.settle();
  heard();
  const { connect, ensureQrDeviceIdentity } = host.store.getState();
  await expect(connect()).rejects.toThrow('runtime_recovery_hydration_failed');
  world.canLoad = true;
  heard();
  await Promise.all([expect(ensureQrDeviceIdentity()).rejects.toThrow('default_runtime_superseded'), connect(), connect()]);
  expect(heard()).toBe('hydrate true, hydrate true, hydrate true, connect');
  expect((await ensureQrDeviceIdentity()).deviceId).toMatch(/^mob_/);
  host.dispose();
});

it('gives up after three tries to build another generation, and tries again when the user asks', async () => {
  const { host, world, fault } = await open();
  world.canBuild = false;
  fault();
  expect(host.diagnostics()).toMatchObject({ automaticRestarts: 3, exhausted: true });
  const { connect, getActiveSessionModel } = host.store.getState();
  await expect(connect()).rejects.toThrow('default_runtime_unavailable');
  expect(getActiveSessionModel()).toBeNull();
  world.canBuild = true;
  await connect();
  expect(host.diagnostics().exhausted).toBe(false);
  host.dispose();
});
