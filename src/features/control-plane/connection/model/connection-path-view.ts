// How the phone reaches the computer, how far that can be trusted, and the one step that helps.
import type { ConnectionData, DeviceData, MobileSyncData, Notice } from '../../core/state';
import { resolveConnectionLocale, type ConnectionLocale } from './connection-copy';
import type { ConnectionCopy } from './connection-copy-zh';
import { transportPathLabel } from './transport-capabilities';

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

/** Asked anew for each text: the device's language may change while the app runs. */
export function deviceConnectionLocale(): ConnectionLocale {
  try {
    // Both know the language; the first date format costs a slow browser a tenth of a second.
    // oxlint-disable-next-line no-restricted-properties -- used where there is one
    const format = 'PluralRules' in Intl ? new Intl.PluralRules() : Intl.DateTimeFormat();
    return resolveConnectionLocale(format.resolvedOptions().locale);
  } catch {
    return 'zh';
  }
}
