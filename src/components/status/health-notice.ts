// What the app says of the chosen computer, of the connection to it and of its sync: at most one thing at a time.
import { RUNTIME_RECOVERY_NOTICE, isRecoveryExhausted } from '../../features/control-plane/connection/model/connection-path-view';
import { resolveTransportCapabilities } from '../../features/control-plane/connection/model/transport-capabilities';
import type { ConnectionCopy } from '../../features/control-plane/core/copy/copy';
import type { RuntimeData } from '../../features/control-plane/core/state';
import type { ChatStatusNotice } from './chat-status-registry';
import { healthTexts as texts } from './texts';

export interface HealthFacts {
  readonly hydrated: boolean;
  readonly signedIn: boolean;
  readonly hasDevice: boolean;
  readonly selection: RuntimeData['deviceSelectionState'];
  readonly selectionMessage: string | null;
  /** A computer was chosen that the configuration does not name yet. */
  readonly hasSelection: boolean;
  readonly connection: RuntimeData['connectionState'];
  readonly fence: RuntimeData['connectionFence'];
  readonly sync: RuntimeData['realtimeSyncStatus'];
  readonly live: boolean;
  readonly exhausted: boolean;
  readonly appRpcCapable: boolean;
  readonly networkless: boolean;
  readonly error: string | null;
}

export function healthFactsOf(state: RuntimeData): HealthFacts {
  return {
    hydrated: state.hydrated,
    signedIn: state.accountUser !== null,
    hasDevice: state.runtimeConfig.deviceId !== '',
    selection: state.deviceSelectionState,
    selectionMessage: state.deviceSelectionMessage,
    hasSelection: Boolean(state.selectedDeviceId),
    connection: state.connectionState,
    fence: state.connectionFence,
    sync: state.realtimeSyncStatus,
    live: state.connectionState === 'connected' && state.realtimeHealth === 'live',
    exhausted: state.connectionFence === 'manual_recovery' || isRecoveryExhausted(state.notice),
    appRpcCapable: resolveTransportCapabilities(state).appRpcCapable,
    networkless: state.networkType === 'none',
    error: state.error,
  };
}

interface HealthActions {
  readonly retry: () => void;
  readonly chooseDevice: () => void;
}

export const isReady = ({ live, sync }: HealthFacts): boolean => live && sync === 'ready';

const isSyncing = ({ sync }: HealthFacts) => sync === 'syncing' || sync === 'retrying';

/** What waits for the user, or is soon over: it shows at once. */
export function standingHealthNotice(
  facts: HealthFacts,
  { recovering, appInFront }: { readonly recovering: boolean; readonly appInFront: boolean },
  copy: () => ConnectionCopy,
  { retry, chooseDevice }: HealthActions,
): ChatStatusNotice | null {
  const choose = { label: texts.chooseDevice, onPress: chooseDevice };
  const copied = () => [
    { label: copy().actions.retry, onPress: retry },
    { label: copy().actions['choose-device'], onPress: chooseDevice },
  ];
  if (!facts.hasDevice) {
    if (facts.selection === 'loading') return { kind: 'progress', text: texts.restoringChoice };
    if (facts.hasSelection) return { kind: 'progress', text: texts.connectingChoice };
    if (facts.selection === 'error')
      return { kind: 'error', text: texts.unreadableChoice, ...detailed(facts.selectionMessage), actions: [choose] };
    return { kind: 'offline', text: texts.noChoice, details: texts.noChoiceDetails, actions: [choose] };
  }
  if (recovering || facts.exhausted)
    return { kind: 'error', text: RUNTIME_RECOVERY_NOTICE, details: texts.recoveryDetails, actions: copied() };
  if (facts.sync === 'failed')
    return {
      kind: 'error',
      text: texts.syncFailed,
      details: facts.error || texts.syncFailedDetails,
      actions: [{ label: texts.retry, onPress: retry }, choose],
    };
  if (appInFront && facts.live && !facts.appRpcCapable) return { kind: 'info', ...copy().banner.appDirectPending, actions: copied() };
  return null;
}

const detailed = (details: string | null) => (details === null || details === '' ? {} : { details });

export type HealthTrouble = Exclude<keyof ConnectionCopy['banner'], 'appDirectPending'>;

/** What keeps the phone from being in step with its computer. Most of it passes by itself. */
export function healthTrouble(facts: HealthFacts): HealthTrouble | null {
  if (!facts.hydrated || !facts.signedIn || !facts.hasDevice || (facts.live && !isSyncing(facts))) return null;
  if (facts.networkless) return 'noNetwork';
  if (facts.live) return facts.sync === 'retrying' ? 'syncRetrying' : 'syncing';
  if (facts.fence === 'auth') return 'authorization';
  if (facts.connection === 'error') return 'pcUnreachable';
  return facts.connection === 'connected' ? 'restoring' : 'connecting';
}

export function troubleNotice(
  trouble: HealthTrouble,
  error: string | null,
  copy: ConnectionCopy,
  { retry, chooseDevice }: HealthActions,
): ChatStatusNotice {
  const { text, details } = copy.banner[trouble];
  const retryAction = { label: copy.actions.retry, onPress: retry };
  switch (trouble) {
    case 'syncing':
    case 'syncRetrying':
      return { kind: 'progress', text, details };
    case 'restoring':
    case 'connecting':
      return { kind: 'progress', text, details, actions: [retryAction] };
    case 'noNetwork':
      return { kind: 'offline', text, details, actions: [retryAction] };
    case 'authorization':
    case 'pcUnreachable':
      return {
        kind: 'offline',
        text,
        details: error || details,
        actions: [retryAction, { label: copy.actions['choose-device'], onPress: chooseDevice }],
      };
  }
}
