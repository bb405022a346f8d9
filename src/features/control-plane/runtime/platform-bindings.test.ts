import { expect, it } from 'vitest';
import { createManualClock } from '../../../../lib/manual-clock';
import { createMemoryAppState } from '../../../platform/app-state/memory';
import { createMemoryNetworkInfo } from '../../../platform/network-info/memory';
import type { RuntimeData } from '../core/state';
import { createTransportPlatformBindings } from './platform-bindings';

function open(state: Partial<RuntimeData> = {}) {
  const clock = createManualClock();
  const appState = createMemoryAppState();
  const network = createMemoryNetworkInfo();
  const data = { hydrated: true, accountAccessToken: 'token', selectedDeviceId: 'pc', networkType: 'unknown', ...state } as RuntimeData;
  const world = { healthy: true, owner: 'ann', data };
  const calls: string[] = [];
  const note = (call: string) => () => {
    calls.push(call);
  };
  const bindings = createTransportPlatformBindings({
    clock,
    signal: new AbortController().signal,
    appState,
    networkInfo: network,
    log: () => undefined,
    timing: {},
    read: () => world.data,
    owner: () => world.owner,
    commitNetwork({ type, revision, offline }) {
      calls.push(`${type} ${revision}${offline ? ' offline' : ''}`);
      world.data = { ...world.data, networkType: type };
      return Promise.resolve(true);
    },
    connection: {
      hasHealthyPath: () => world.healthy,
      suspend: note('suspend'),
      reconcileForeground: note('reconcile'),
      reevaluateLan: (reason) => calls.push(reason),
    },
    refreshDevices: note('refresh devices'),
  });
  const heard = () => calls.splice(0).join(', ');
  return { clock, appState, network, world, bindings, heard };
}

it('lets connections outlive 15 seconds in the background, and checks them on return when they may have ended', async () => {
  const { clock, appState, world, bindings, heard } = open();
  const stop = bindings.watchAppState();
  const away = async (ms: number, meanwhile: () => void = () => undefined) => {
    appState.set('background');
    await clock.advance(ms);
    meanwhile();
    appState.set('active');
    return heard();
  };
  expect(await away(14_999)).toBe('');
  expect(await away(15_000)).toBe('suspend, reconcile');
  // The phone slept: its timers stood still, and only the wall clock has moved.
  expect(
    await away(1, () => {
      clock.jumpWall(60_000);
    }),
  ).toBe('reconcile');
  world.healthy = false;
  expect(await away(1)).toBe('reconcile');
  expect(
    await away(20_000, () => {
      world.owner = 'bob';
    }),
  ).toBe('suspend');
  // Nothing is read again in the background, so what was left unread goes on now.
  world.data = { ...world.data, hydrated: false };
  expect(await away(1)).toBe('reconcile');
  appState.set('background');
  stop();
  expect(clock.pending()).toBe(0);
});

it('tells one network from the next, whatever the phone leaves out', async () => {
  const { clock, appState, network, bindings, heard } = open();
  bindings.watchNetwork();
  bindings.watchAppState();
  const on = async (event: Parameters<typeof network.set>[0]) => {
    network.set(event);
    await clock.settle();
    return heard();
  };
  const wifi = { type: 'wifi', connected: true };
  expect(await on({ ...wifi, ssid: 'home' })).toBe('wifi 0');
  expect(await on({ ...wifi, ssid: '<unknown ssid>' })).toBe('');
  expect(await on({ ...wifi, ssid: 'office' })).toBe('wifi 1, 切网 wifi|true|home|| → wifi|true|office||');
  // One Wi-Fi to another passed without an event while the app was away.
  appState.set('background');
  network.setSilently({ ...wifi, ssid: 'train' });
  appState.set('active');
  await clock.settle();
  expect(heard()).toBe('wifi 2, 切网 wifi|true|office|| → wifi|true|train||');
  expect(await on({ type: 'wifi', connected: false })).toBe('none 3 offline');
  expect(await on({ type: 'cellular', connected: true })).toBe('cellular 4, 切网 none|false||| → cellular|true|||');
});
