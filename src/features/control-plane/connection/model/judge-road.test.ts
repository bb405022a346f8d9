import { expect, it } from 'vitest';
import { createMemoryRuntime } from '../../../../../tests/memory-runtime';
import type { DataChannelTransport } from '../../clients/engine-transports';
import { createRuntimeConfigDefaults } from '../../core/runtime-config';
import { judgeRoad, rankOf, type InUse, type Road } from './judge-road';

const config = createRuntimeConfigDefaults(createMemoryRuntime().deps.platform.appConfig);
const [old, newer] = [{}, {}] as DataChannelTransport[];
const ticket = { lanTicket: 't', lanTicketExpiresAtMs: 0 };
const roads = {
  tunnel: { kind: 'tunnel', pcBaseUrl: '', workspacePath: '', bootstrap: null },
  elsewhere: { kind: 'tunnel', pcBaseUrl: '', workspacePath: '/elsewhere', bootstrap: null },
  channel: { kind: 'channel', transport: old, bootstrap: null, ...ticket },
  newChannel: { kind: 'channel', transport: newer, bootstrap: null, ...ticket },
  lan: { kind: 'lan', lanBaseUrl: 'http://pc.test', ...ticket },
} as unknown as Record<string, Road>;
const inUse: Record<InUse['transportMode'], InUse> = {
  tunnel: { transportMode: 'tunnel', lanTicket: null, runtimeConfig: { ...config, workspacePath: '' }, transport: null },
  webrtc: { transportMode: 'webrtc', lanTicket: 't', runtimeConfig: config, transport: old ?? null },
  'lan-direct': {
    transportMode: 'lan-direct',
    lanTicket: 't',
    runtimeConfig: { ...config, lanBaseUrl: 'http://pc.test' },
    transport: null,
  },
};

it.each<[InUse['transportMode'], string]>([
  ['tunnel', 'tunnel keep, elsewhere adopt, channel adopt, newChannel adopt, lan adopt'],
  ['webrtc', 'tunnel close, elsewhere close, channel keep, newChannel adopt, lan adopt'],
  ['lan-direct', 'tunnel close, elsewhere close, channel close, newChannel close, lan keep'],
])('takes nothing worse than the %s that works, and anything when nothing does', (mode, verdicts) => {
  const all = (proven: Parameters<typeof judgeRoad>[2]) =>
    Object.entries(roads).map(([name, road]) => `${name} ${judgeRoad(road, inUse[mode], proven)}`);
  expect(all(rankOf(inUse[mode])).join(', ')).toBe(verdicts);
  expect(all(0).every((verdict) => verdict.endsWith('adopt'))).toBe(true);
});
