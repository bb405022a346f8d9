// Why the app (re)connects: short texts for the event log, each of one telemetry class.

type RecoveryTrigger = 'cold' | 'resume' | 'netchange' | 'lost' | 'manual' | 'upgrade' | 'retry';

export const RecoveryReason = {
  LocalPreparation: '本地数据准备',
  Foreground: '回前台',
  NetworkChanged: '切网',
  EventNetworkChanged: '切网（事件源）',
  DataChannelLost: 'DC断开',
  Watchdog: '实时流活性超时',
  ConnectDevice: '连接设备',
  PreferenceChanged: '切换偏好',
  PeriodicProbe: '60s 重探梯',
  PeerUpgrade: 'P2P恢复',
  AppDirectPreparation: '应用准备直连',
  DiscoveredLan: '发现新LAN地址',
  RecoveryRetry: '连接恢复重试',
  EventSourceError: 'SSE 连接错误（事件源）',
  ManualRecovery: '手动恢复',
} as const;

const reason = RecoveryReason;

const RECOVERY_REASON_DESCRIPTIONS: ReadonlyMap<string, { readonly trigger: RecoveryTrigger }> = new Map([
  [reason.LocalPreparation, { trigger: 'cold' }],
  [reason.Foreground, { trigger: 'resume' }],
  [reason.NetworkChanged, { trigger: 'netchange' }],
  [reason.EventNetworkChanged, { trigger: 'netchange' }],
  [reason.DataChannelLost, { trigger: 'lost' }],
  [reason.Watchdog, { trigger: 'lost' }],
  [reason.ConnectDevice, { trigger: 'manual' }],
  [reason.PreferenceChanged, { trigger: 'manual' }],
  [reason.PeriodicProbe, { trigger: 'upgrade' }],
  [reason.PeerUpgrade, { trigger: 'upgrade' }],
  [reason.AppDirectPreparation, { trigger: 'upgrade' }],
  [reason.DiscoveredLan, { trigger: 'upgrade' }],
  [reason.RecoveryRetry, { trigger: 'retry' }],
  [reason.EventSourceError, { trigger: 'retry' }],
  [reason.ManualRecovery, { trigger: 'retry' }],
]);

/** The keys name the network before the change and after it. */
export function networkRecoveryReason(before: string, after: string): string {
  return `${reason.NetworkChanged} ${before} → ${after}`;
}

export function recoveryTriggerForMessage(text: string): RecoveryTrigger {
  if (text.startsWith(reason.NetworkChanged)) return 'netchange';
  return RECOVERY_REASON_DESCRIPTIONS.get(text)?.trigger ?? 'retry';
}
