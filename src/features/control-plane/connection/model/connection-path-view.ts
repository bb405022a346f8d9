// How the phone reaches the computer, how far that can be trusted, and the one step that helps.
import type { ConnectionCopy } from '../../core/copy/copy';
import type { ConnectionData, DeviceData, MobileSyncData, Notice, RuntimeData } from '../../core/state';
import { transportPathLabel } from './transport-capabilities';

/** Only saved data shows and recovery waits for the user. */
export const RUNTIME_RECOVERY_NOTICE = '内容可看，点此重新连接';
export const RUNTIME_RETRY_EXHAUSTED_NOTICE = '连接重试已耗尽，请手动重试';

export interface ConnectionPathFacts extends Pick<
  ConnectionData,
  'networkType' | 'connectionState' | 'connectionFence' | 'realtimeHealth' | 'transportMode' | 'dcActive' | 'rtcRoute'
> {
  readonly hydrated: boolean;
  readonly hasAccount: boolean;
  readonly hasDevice: boolean;
  readonly deviceSelection: DeviceData['deviceSelectionState'];
  readonly notice: Pick<Notice, 'source' | 'kind'> | null;
  readonly syncStatus: MobileSyncData['realtimeSyncStatus'];
}

type Readiness = keyof ConnectionCopy['readiness'];
type Reason = keyof ConnectionCopy['reasons'];
type Action = keyof ConnectionCopy['actions'];
type Tone = 'muted' | 'warn' | 'accent' | 'ok';

interface ConnectionPathView {
  readonly path: keyof ConnectionCopy['paths'];
  readonly readiness: Readiness;
  readonly reason: Reason;
  readonly action: Action;
  readonly tone: Tone;
  /** What the user sends now reaches the computer's present state. */
  readonly writable: boolean;
  /** Equal for views that show the same. */
  readonly key: string;
}

/** Names of line icons. */
export const CONNECTION_PATH_ICONS = {
  lan: 'wifi',
  direct: 'zap',
  relay: 'shield',
  fallback: 'globe',
  pending: 'help-circle',
  offline: 'wifi-off',
} as const satisfies Readonly<Record<ConnectionPathView['path'], string>>;

/** The present one. */
export const connectionPathOf = (state: RuntimeData): ConnectionPathView =>
  connectionPathView({
    ...state,
    hasAccount: state.accountUser !== null,
    hasDevice: state.runtimeConfig.deviceId !== '',
    deviceSelection: state.deviceSelectionState,
    syncStatus: state.realtimeSyncStatus,
  });

export function connectionPathView(facts: ConnectionPathFacts): ConnectionPathView {
  const view = (path: ConnectionPathView['path'], readiness: Readiness, reason: Reason, action: Action, tone: Tone) => ({
    path,
    readiness,
    reason,
    action,
    tone,
    writable: readiness === 'facts-ready',
    key: [path, readiness, reason, action].join('/'),
  });
  const offline = (reason: Reason, action: Action, tone: Tone = 'warn') => view('offline', 'local-visible', reason, action, tone);

  if (!facts.hydrated || !facts.hasAccount) return view('offline', 'none', 'none', 'none', 'muted');
  if (facts.networkType === 'none') return offline('network-offline', 'retry');
  if (facts.deviceSelection === 'loading') return offline('device-loading', 'none', 'muted');
  if (facts.deviceSelection === 'error') return offline('device-error', 'choose-device');
  if (!facts.hasDevice) return offline('device-none', 'choose-device');
  if (facts.connectionFence === 'auth') return offline('authorization', 'retry');
  if (facts.connectionFence === 'manual_recovery' || isRecoveryExhausted(facts.notice) || facts.connectionState === 'error')
    return offline('pc-unreachable', 'retry');
  if (facts.realtimeHealth !== 'live' || facts.connectionState !== 'connected') return offline('stream-degraded', 'retry');

  const path = transportPathLabel(facts);
  if (facts.syncStatus === 'failed') return view(path, 'network-ready', 'sync-failed', 'retry', 'warn');
  if (facts.syncStatus === 'ready') return view(path, 'facts-ready', 'none', 'none', 'ok');
  return view(path, 'network-ready', 'none', 'none', 'accent');
}

/** Recovery gave up by itself and waits for the user. */
export const isRecoveryExhausted = (notice: Pick<Notice, 'source' | 'kind'> | null): boolean =>
  notice?.source === 'recovery' && notice.kind === 'exhausted';

interface ConnectionPathDescription {
  readonly title: string;
  readonly pathLabel: string;
  readonly readinessLabel: string;
  readonly reasonLabel: string;
  readonly actionLabel: string;
  readonly writableLabel: string;
  readonly stateLine: string;
}

export function describeConnectionPath(view: ConnectionPathView, copy: ConnectionCopy): ConnectionPathDescription {
  const pathLabel = copy.paths[view.path];
  const readinessLabel = copy.readiness[view.readiness];
  return {
    title: copy.title(pathLabel),
    pathLabel,
    readinessLabel,
    reasonLabel: copy.reasons[view.reason],
    actionLabel: copy.actions[view.action],
    writableLabel: view.writable ? copy.writable : copy.readOnly,
    stateLine: `${pathLabel} · ${readinessLabel}`,
  };
}
