// How the host treats an action when the running generation cannot simply be asked.
import type { RuntimeActions } from '../actions';

export type ActionName = keyof RuntimeActions;

/** The user wants the connection now: these bring a generation back that the host has given up. */
const manualActions: ReadonlySet<ActionName> = new Set([
  'connect',
  'connectToDevice',
  'retryDeviceSelection',
  'loginToAccount',
  'loginToAccountByCode',
  'loginWithQrExchange',
  'sendAccountLoginCode',
  'logoutAccount',
  'ensureQrDeviceIdentity',
]);

const loginActions: ReadonlySet<ActionName> = new Set(['loginToAccount', 'loginToAccountByCode', 'loginWithQrExchange']);

type Immediate = {
  [Name in ActionName]: Extract<ReturnType<RuntimeActions[Name]>, Promise<unknown>> extends never ? Name : never;
}[ActionName];

/** A refusal of these is thrown. Callers of all others wait, so it reaches them as a rejection. */
const immediateActions: Readonly<Record<Immediate, true>> = {
  admitChatAttachments: true,
  getRelayQuotaFacts: true,
  subscribeRelayQuota: true,
  grantStates: true,
  subscribeGrantStates: true,
  togglePinnedSession: true,
  markConversationRead: true,
  setPowerSaveLevel: true,
  setRemotePreference: true,
  setFavEditing: true,
  setRailDragging: true,
  reportError: true,
  readinessDiagnostics: true,
  buildTransportDiagnostics: true,
  getChannelFacts: true,
  getTransportEvents: true,
  getSubagentSpeedTotal: true,
  openAppOf: true,
};

export const isManualAction = (name: ActionName, args: readonly unknown[]) =>
  manualActions.has(name) || (name === 'hydrate' && args[0] === true);

export const isLoginAction = (name: ActionName) => loginActions.has(name);

export const isAwaitedAction = (name: ActionName) => !Object.hasOwn(immediateActions, name);
