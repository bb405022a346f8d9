import { expect, it } from 'vitest';
import type { NativeProof, NativeProofs } from '../../../platform/native-proofs/port';
import { createEngineTransports } from '../clients/engine-transports';
import type { RequestMetric } from '../clients/model/request-metric';
import type { Core } from '../runtime/core';
import { recordAppRequests } from './record-app-requests';

function start(getProof: () => NativeProof) {
  const transports = createEngineTransports();
  const recorded: unknown[] = [];
  const proofs: Partial<NativeProofs> = { getProof, recordAppRequest: (text) => recorded.push(JSON.parse(text)) };
  const core = {
    calls: { transports },
    deps: { platform: { proofs, appConfig: { buildStamp: 'b' } } },
    onStart(_: string, hook: () => void) {
      hook();
    },
  };
  recordAppRequests(core as unknown as Core);
  const call = (path: string, changes: Partial<RequestMetric> = {}) => {
    const metric = { at: 1, path: '', ms: 2, bytes: 3, status: 200, error: null, routes: ['lan'], ...changes } as const;
    transports.recordMetric(metric, path);
  };
  return { recorded, call };
}

it('records the calls of mini apps, without what they ask, where testers may look on', () => {
  const { recorded, call } = start(() => ({ qaTracingAllowed: true }));
  call('/agent/ext/my.app-2/run?q=secret', { routes: ['dc', 'cloud', 'lan', 'tunnel', 'lan', 'dc'] });
  call('/api/v1/mobile/devices/pc/agent/ext/a/relay-read', { businessOk: false });
  for (const other of [
    '/agent/ext/My/run',
    '/agent/ext/a/code',
    `/agent/ext/${'a'.repeat(82)}/run`,
    '/agent/ext/a/b/run',
    '/agent/sessions',
  ])
    call(other);
  const known = { at: 1, ms: 2, bytes: 3, status: 200, build: 'b' };
  expect(recorded).toEqual([
    { ...known, path: '/agent/ext/my.app-2/run', routes: ['dc', 'lan', 'tunnel', 'lan'], error: false },
    { ...known, path: '/agent/ext/a/relay-read', routes: ['lan'], businessOk: false, error: true },
  ]);
});

it.each([
  () => ({}),
  () => {
    throw new Error('no module');
  },
])('records nothing elsewhere', (getProof) => {
  const { recorded, call } = start(getProof);
  call('/agent/ext/a/run');
  expect(recorded).toEqual([]);
});
