import { expect, it } from 'vitest';
import { openCore } from '../../../../tests/core';
import { createMemoryAppState } from '../../../platform/app-state/memory';
import type { AppStateName } from '../../../platform/app-state/port';
import { createMemoryNetworkInfo } from '../../../platform/network-info/memory';
import { watchPlatform } from './platform-watch';

/** A signed-in phone with a computer; `heard` is what the connection was told. */
async function open(start?: AppStateName) {
  const appState = createMemoryAppState(start);
  const network = createMemoryNetworkInfo();
  const world = { healthy: true };
  const calls: string[] = [];
  const told = (service: string) =>
    new Proxy(
      {},
      {
        get:
          (_, method: string) =>
          (reason = '') =>
            void calls.push(method === 'request' ? reason : `${service} ${method}`),
      },
    );
  const later = new Proxy({}, { get: (_, service: string) => told(service) }) as never;
  const { core, clock, runtime } = openCore({
    surroundings: { appState },
    changes: ({ platform }) => ({ platform: { ...platform, networkInfo: network } }),
    build(given) {
      watchPlatform(given, { recovery: { hasHealthyPath: () => world.healthy } as never, later });
    },
  });
  const { account, device, hydration } = core.domains;
  const signIn = (id: string) =>
    core.submit([account.acceptSession({ accessToken: 'a', refreshToken: 'r' }, { id, name: '', email: '' }, core.runtimeConfigDefaults)]);
  const choose = () => core.submit([device.restoreSelection({ deviceId: 'pc', pcBaseUrl: '' }), hydration.ready()]);
  await signIn('ann');
  await choose();
  await clock.settle();
  calls.length = 0;
  const heard = () => calls.splice(0).join(', ');
  return { clock, appState, network, world, core, runtime, signIn, choose, heard };
}

it('lets connections outlive 15 seconds in the background, and checks them on return when they may have ended', async () => {
  const { clock, appState, world, runtime, signIn, choose, heard } = await open();
  const away = async (ms: number, meanwhile: () => unknown = () => undefined) => {
    appState.set('background');
    await clock.advance(ms);
    await meanwhile();
    appState.set('active');
    return heard();
  };
  expect(await away(14_999)).toBe('conversations readIfOwed');
  expect(await away(15_000)).toBe('hydration suspend, recovery suspendTransport, recovery reconcileForegroundTransport');
  // The phone slept: its timers stood still, and only the wall clock has moved.
  expect(
    await away(1, () => {
      clock.jumpWall(60_000);
    }),
  ).toBe('hydration suspend, recovery suspendTransport, recovery reconcileForegroundTransport');
  world.healthy = false;
  expect(await away(1)).toBe('recovery reconcileForegroundTransport');
  expect(
    await away(20_000, async () => {
      await signIn('bob');
      await choose();
    }),
  ).toBe('hydration suspend, recovery suspendTransport, recovery reconcileForegroundTransport');
  appState.set('background');
  runtime.dispose();
  expect(runtime.resourceCounts()).toMatchObject({ subscriptions: 0, timers: 0 });
});

it('connects an app that began behind others when it is seen for the first time', async () => {
  const { appState, world, heard } = await open('background');
  world.healthy = false;
  appState.set('active');
  expect(heard()).toBe('recovery reconcileForegroundTransport');
});

it('tells one network from the next, whatever the phone leaves out', async () => {
  const { clock, appState, network, core, heard } = await open();
  const on = async (event: Parameters<typeof network.set>[0]) => {
    network.set(event);
    await clock.settle();
    const { networkType, networkRevision } = core.read();
    return [`${networkType} ${networkRevision}`, heard()].filter(Boolean).join(', ');
  };
  const wifi = { type: 'wifi', connected: true };
  expect(await on({ ...wifi, ssid: 'home' })).toBe('wifi 0');
  expect(await on({ ...wifi, ssid: '<unknown ssid>' })).toBe('wifi 0');
  expect(await on({ ...wifi, ssid: 'office' })).toBe('wifi 1, 切网 wifi|true|home|| → wifi|true|office||');
  // One Wi-Fi to another passed without an event while the app was away.
  appState.set('background');
  network.setSilently({ ...wifi, ssid: 'train' });
  appState.set('active');
  await clock.settle();
  expect(heard()).toBe('conversations readIfOwed, 切网 wifi|true|office|| → wifi|true|train||');
  expect(await on({ type: 'wifi', connected: false })).toBe('none 3');
  expect(await on({ type: 'cellular', connected: true })).toBe('cellular 4, 切网 none|false||| → cellular|true|||');
  // What is told while the app is away is dealt with when it is back.
  appState.set('background');
  expect(await on({ ...wifi, ssid: 'home' })).toBe('wifi 5');
  appState.set('active');
  await clock.settle();
  expect(heard()).toBe('conversations readIfOwed, 切网 cellular|true||| → wifi|true|home||');

  const { device, connection } = core.domains;
  await core.submit([device.clearBinding(true), connection.lifecycle('needs-setup')]);
  await on({ type: 'wifi', connected: false });
  expect(core.read().connectionState).toBe('needs-setup');
});
