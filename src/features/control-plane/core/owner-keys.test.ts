import { describe, expect, it } from 'vitest';
import {
  cloudSnapshotOwner,
  deviceChoiceOwner,
  directScopeKey,
  knownDevicesKey,
  lanRenewOwner,
  pcCacheOwner,
  pcIdentityOf,
  readinessOwner,
  realtimeScope,
  telemetryQueueOwner,
  trafficRequestOwner,
  workspaceSnapshotOwner,
} from './owner-keys';
import { formatSessionTargetKey, parseSessionTargetKey, sessionTargetKey, workSessionKey } from './session-target';
import { buildSnapshotOwner } from './snapshot-owner';

const ann = {
  accountId: 'ann',
  environment: 'production',
  accountBaseUrl: ' https://a.test// ',
  serverBaseUrl: 'https://s.test/',
  deviceId: 'pc"1',
  workspacePath: '/中文',
};

describe('owner keys', () => {
  // These texts lie on users' phones: what was saved under them is found by them only.
  it.each([
    [workspaceSnapshotOwner(ann), '["orvo.mobile.owner.v1","pc","ann","production","https://a.test","https://s.test","pc\\"1","/中文"]'],
    [pcCacheOwner(ann), '["orvo.mobile.owner.v1","pc","ann","production","https://a.test","https://s.test","pc\\"1",""]'],
    [cloudSnapshotOwner(ann), '["orvo.mobile.owner.v1","cloud","ann","production","https://a.test"]'],
    [deviceChoiceOwner(ann), '["orvo.mobile.device-choice.v1","ann","production","https://a.test","https://s.test"]'],
    [
      realtimeScope({ ...ann, protocolProfile: 'mobile-slim' }),
      '["ann","production"," https://a.test// ","https://s.test/","pc\\"1","/中文","mobile-slim","agent-events"]',
    ],
    [knownDevicesKey(ann), 'production| https://a.test// |https://s.test/|ann'],
    [knownDevicesKey({ ...ann, accountId: null }), 'production| https://a.test// |https://s.test/|'],
    [lanRenewOwner({ ...ann, accountId: null }), '[null,"production"," https://a.test// ","https://s.test/","pc\\"1"]'],
    [telemetryQueueOwner({ ...ann, accountId: null }), '["","production"," https://a.test// ","pc\\"1"]'],
    [trafficRequestOwner('abc'), 'ba7816bf8f01cfea'],
  ])('%s', (key, text) => {
    expect(key).toBe(text);
  });

  it('are missing while a part of the name is', () => {
    const noComputer = { ...ann, deviceId: '' };
    expect([workspaceSnapshotOwner(noComputer), pcCacheOwner({ ...ann, accountId: null }), readinessOwner(noComputer)]).toEqual([
      null,
      null,
      null,
    ]);
    expect(cloudSnapshotOwner(noComputer)).not.toBeNull();
    expect(() => buildSnapshotOwner(noComputer)).toThrow('snapshot_owner_incomplete');
    expect([deviceChoiceOwner({ ...ann, accountBaseUrl: ' ' }), trafficRequestOwner(null)]).toEqual([null, null]);
  });

  it('tell computers apart, not their workspaces', () => {
    const owner = workspaceSnapshotOwner(ann) ?? '';
    expect(pcIdentityOf(owner)).toBe(pcIdentityOf(pcCacheOwner(ann) ?? ''));
    const modern = (workspacePath: string) => realtimeScope({ ...ann, workspacePath, protocolProfile: 'mobile-sync-v1' });
    expect(modern('/one')).toBe(modern('/two'));
    const network = { networkType: 'wifi', networkRevision: 3, remotePreference: 'webrtc' };
    expect(directScopeKey(ann, network)).not.toBe(directScopeKey(ann, { ...network, networkRevision: 4 }));
    for (const text of ['no json', '{}', cloudSnapshotOwner(ann) ?? '', owner.replace(',"/中文"', '')])
      expect(pcIdentityOf(text)).toBeNull();
  });
});

describe('session targets', () => {
  const work = { env: 'test', accountId: 'ann', mode: 'work', targetType: 'pc', targetId: 'pc"1', sessionId: ' s1 ' } as const;

  it('survive being written and read, with their blanks', () => {
    const key = formatSessionTargetKey(work);
    expect([key, parseSessionTargetKey(key)]).toEqual(['["test","ann","work","pc","pc\\"1"," s1 "]', work]);
    expect(workSessionKey(pcCacheOwner({ ...ann, environment: 'test' }), ' s1 ')).toBe(key);
  });

  it('refuse what names no conversation', () => {
    const wrong = [
      { mode: 'chat' },
      { targetType: 'cloud' },
      { env: 'e'.repeat(201) },
      { sessionId: '  ' },
      { targetId: 'd'.repeat(513) },
      { accountId: null },
    ];
    for (const fault of wrong) expect(sessionTargetKey({ ...work, ...fault })).toBeNull();
    for (const text of ['', '[]', '["a","b","work","pc","d","s","more"]']) expect(parseSessionTargetKey(text)).toBeNull();
    for (const owner of [null, 'no json', cloudSnapshotOwner(ann)]) expect(workSessionKey(owner, 's1')).toBe('s1');
  });
});
