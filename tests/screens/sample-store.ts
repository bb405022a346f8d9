import { createStore } from 'zustand';
import { tellUser } from '../../lib/coded-error';
import type { SignedInCalls } from '../../src/features/control-plane/account/account-calls';
import type { Computer } from '../../src/features/control-plane/account/model/computer';
import { createInitialData } from '../../src/features/control-plane/core/initial-data';
import { createRuntimeConfigDefaults } from '../../src/features/control-plane/core/runtime-config';
import type { RuntimeData } from '../../src/features/control-plane/core/state';
import type { RuntimeActions } from '../../src/features/control-plane/runtime/actions';
import { createMemoryAppConfig } from '../../src/platform/app-config/memory';

const soon = () => new Promise((resolve) => setTimeout(resolve, 600));

const computer = (id: string, name: string, platform: string, status: Computer['status'], hoursAgo: number): Computer => ({
  id,
  name,
  platform,
  status,
  lastSeenAt: new Date(Date.now() - hoursAgo * 3_600_000).toISOString(),
  currentWorkspaceName: 'orvo',
  capabilities: [],
  agentVersion: '1.0.0',
});

const computers = [
  computer('mac', '书房的 Mac mini', 'darwin', 'online', 0),
  computer('pc', '公司台式机', 'win32', 'running', 0),
  computer('old', '旧笔记本', 'linux', 'offline', 50),
];

const apps = [
  ['lantern-stock', '灯笼库存'],
  ['tea-timer', '泡茶计时'],
  ['word-garden', 'Word Garden'],
] as const;

const defaults = createRuntimeConfigDefaults(
  createMemoryAppConfig({ accountBaseUrl: 'http://account.example', serverBaseUrl: 'http://server.example' }),
);

/**
 * Signed in, with three computers and none chosen, unless told otherwise. Choosing one connects after a moment. `account`: what the account
 * service answers.
 */
export function createSampleStore(change: Partial<RuntimeData> = {}, account: object = {}) {
  return createStore<RuntimeData & ReturnType<typeof actions> & ReturnType<typeof accountActions>>()((set) => ({
    ...createInitialData(defaults, {} as RuntimeData['activeSessionExtras']),
    hydrated: true,
    accountUser: { id: 'u1', name: '林小满', email: '13800138000' },
    availableDevices: computers,
    deviceSelectionState: 'required',
    deviceRefreshState: 'success',
    apps: apps.map(([id, name]) => ({
      id,
      name,
      installed: true,
      version: '1.0.0',
      description: '',
      tags: [],
      iconUrl: '',
      localVersion: '1.0.0',
      status: null,
      downloads: 0,
    })),
    ...change,
    ...actions(set),
    ...accountActions(account),
  }));
}

const actions = (set: (change: Partial<RuntimeData>) => void) => ({
  refreshAvailableDevices: soon,
  refreshMobileApps: () => Promise.resolve(),
  admitChatAttachments: () => [],
  admitPrompt: () => Promise.resolve(null),
  retryDeviceSelection: soon,
  reconcileForegroundTransport: soon,
  connect: soon,
  logoutAccount: async () => {
    await soon();
    set({ accountUser: null });
  },
  loginToAccount: soon as RuntimeActions['loginToAccount'],
  loginToAccountByCode: soon as RuntimeActions['loginToAccountByCode'],
  async connectToDevice(deviceId: string) {
    await soon();
    if (deviceId === 'pc') throw tellUser('这台电脑当前离线，请在电脑端登录后重试');
    set({ ...connectedTo(deviceId) });
  },
});

const accountActions = (account: object) => {
  const ask = <Reply>(question: (calls: SignedInCalls) => Reply) => question(account as SignedInCalls);
  return { askAccount: ask, writeAccount: ask };
};

export const connectedTo = (deviceId: string): Partial<RuntimeData> => ({
  runtimeConfig: { ...defaults, deviceId, workspacePath: '/home/lin/orvo' },
  selectedDeviceId: deviceId,
  deviceSelectionState: 'selected',
  connectionState: 'connected',
  accessToken: 'token',
  realtimeHealth: 'live',
  realtimeSyncStatus: 'ready',
  transportMode: 'webrtc',
  dcActive: true,
  rtcRoute: 'direct',
});
