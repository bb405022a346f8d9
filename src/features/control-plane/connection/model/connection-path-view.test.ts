import { expect, it } from 'vitest';
import { CONNECTION_COPY, resolveConnectionLocale } from '../../core/copy/copy';
import { connectionPathView, describeConnectionPath, type ConnectionPathFacts } from './connection-path-view';
import { resolveTransportCapabilities } from './transport-capabilities';

const ready: ConnectionPathFacts = {
  hydrated: true,
  hasAccount: true,
  hasDevice: true,
  deviceSelection: 'selected',
  networkType: 'wifi',
  connectionState: 'connected',
  connectionFence: 'none',
  notice: null,
  realtimeHealth: 'live',
  syncStatus: 'ready',
  transportMode: 'tunnel',
  dcActive: false,
  rtcRoute: 'unknown',
};

it.each<[string, Partial<ConnectionPathFacts>]>([
  ['offline/none/none/none', { hydrated: false, networkType: 'none', connectionFence: 'auth' }],
  ['offline/local-visible/network-offline/retry', { networkType: 'none', hasDevice: false }],
  ['offline/local-visible/device-loading/none', { deviceSelection: 'loading', hasDevice: false }],
  ['offline/local-visible/device-none/choose-device', { hasDevice: false }],
  ['offline/local-visible/authorization/retry', { connectionFence: 'auth', connectionState: 'error' }],
  ['offline/local-visible/pc-unreachable/retry', { connectionState: 'error' }],
  ['offline/local-visible/pc-unreachable/retry', { notice: { source: 'recovery', kind: 'exhausted' } }],
  ['offline/local-visible/stream-degraded/retry', { realtimeHealth: 'reconnecting' }],
  ['pending/network-ready/none/none', { transportMode: 'webrtc', dcActive: true, syncStatus: 'syncing' }],
  ['relay/network-ready/sync-failed/retry', { transportMode: 'webrtc', dcActive: true, rtcRoute: 'relay', syncStatus: 'failed' }],
  ['lan/facts-ready/none/none', { transportMode: 'lan-direct' }],
  ['fallback/facts-ready/none/none', {}],
])('shows %s', (key, change) => {
  const view = connectionPathView({ ...ready, ...change });
  expect(view.key).toBe(key);
  expect(view.writable).toBe(key.includes('facts-ready'));
});

it('says it in the device’s language', () => {
  const view = connectionPathView({ ...ready, hasDevice: false });
  expect(describeConnectionPath(view, CONNECTION_COPY.zh)).toMatchObject({
    title: '当前：未连接',
    stateLine: '未连接 · 本地可见',
    reasonLabel: '未选择电脑',
    actionLabel: '选择设备',
    writableLabel: '已有内容可查看；提交类操作要等事实就绪',
  });
  expect([' EN_gb', 'english', 'zh-Hant', 'fr-FR', undefined].map(resolveConnectionLocale)).toEqual(['en', 'en', 'zh', 'zh', 'zh']);
  const { zh, en } = CONNECTION_COPY;
  expect([zh.workHistory.result(3, 2, true), en.workHistory.result(3, 0, false)]).toEqual([
    '已同步 3 个会话，2 个暂不可读。可再次同步继续读取。',
    'Synced 3 conversations.',
  ]);
});

it('lets mini apps call over the local network only with a ticket, and never through the tunnel', () => {
  const capable = (change: Partial<ConnectionPathFacts>, lanTicket: string | null = null) =>
    resolveTransportCapabilities({ ...ready, ...change, lanTicket });
  expect(capable({ transportMode: 'lan-direct' })).toEqual({ appRpcCapable: false, directOnlyCapable: false, pathLabel: 'lan' });
  expect(capable({ transportMode: 'lan-direct' }, 'ticket')).toMatchObject({ appRpcCapable: true, directOnlyCapable: true });
  expect(capable({ transportMode: 'webrtc', dcActive: true })).toMatchObject({ appRpcCapable: true, directOnlyCapable: false });
  expect(capable({})).toMatchObject({ appRpcCapable: false, pathLabel: 'fallback' });
});
