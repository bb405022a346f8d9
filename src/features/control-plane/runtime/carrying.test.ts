import { expect, it } from 'vitest';
import { connectedSeed, openCore } from '../../../../tests/core';
import type { Computer } from '../account/model/computer';
import type { RuntimeData } from '../core/state';
import type { GivenUpBy } from './given-up';

const atHome = { transportMode: 'lan-direct', networkType: 'wifi' } as const;
const channel = { transportMode: 'webrtc', dcActive: true, rtcRoute: 'direct', networkType: 'cellular' } as const;
const asleep = { availableDevices: [{ id: 'pc-1', status: 'offline' } as Computer] };

it.each<[Partial<RuntimeData>, string]>([
  [atHome, 'lan'],
  [{ ...atHome, networkType: 'cellular' }, 'none'],
  [channel, 'direct'],
  [{ ...channel, rtcRoute: 'relay' }, 'relay'],
  [{ ...channel, rtcRoute: 'unknown' }, 'confirming'],
  [{ ...channel, dcActive: false }, 'confirming'],
  [{ transportMode: 'tunnel', networkType: 'cellular' }, 'tunnel'],
  [{ ...atHome, connectionState: 'connecting' }, 'confirming'],
  [{ ...atHome, connectionState: 'error' }, 'none'],
  [{ ...channel, networkType: 'none' }, 'phone-offline'],
  [{ ...atHome, connectionState: 'error', ...asleep }, 'computer-offline'],
  [{ ...atHome, realtimeHealth: 'reconnecting', ...asleep }, 'computer-offline'],
  [{ ...atHome, realtimeHealth: 'live', ...asleep }, 'lan'],
])('a file that goes now with %j takes the road %s', (seed, road) => {
  expect(openCore({ seed: { ...connectedSeed, ...seed } }).core.captureAssetScope().road).toBe(road);
});

it.each<[GivenUpBy, read: boolean, carried: boolean]>([
  ['session', false, true],
  ['background', false, true],
  ['refused', true, true],
  ['road', true, false],
  ['channelAdopted', true, false],
  ['network', true, false],
  ['offline', false, false],
  ['computer', false, false],
  ['login', false, false],
])('after a change of %s a read goes on: %s, a file: %s', async (givesUp, read, carried) => {
  const { core } = openCore({ seed: { ...connectedSeed, ...atHome } });
  const [reading, carrying] = [core.reading(), core.captureAssetScope()];
  await core.submit([core.domains.ui.set({ railDragging: true })], { givesUp });
  expect([reading.isCurrent(), carrying.isCurrent()]).toEqual([read, carried]);
  expect([reading.signal.aborted, carrying.signal.aborted]).toEqual([!read, !carried]);
});
