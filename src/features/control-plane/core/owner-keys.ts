// One text for each thing that the phone keeps or does on somebody's behalf. Equal texts mean the same owner.
//
// Only the tagged keys trim addresses; the others take every value as it is.
import { parseJson } from '../../../../lib/json';
import { sha256HexOfText } from '../../../../lib/sha256';
import { ownerOrNull, SNAPSHOT_OWNER_TAG, trimmedBase } from './snapshot-owner';
import type { AccountIdentity, ComputerIdentity, WorkspaceIdentity } from './snapshot-owner';

export type ProtocolProfile = 'mobile-sync-v1' | 'mobile-slim';

interface RealtimeIdentity extends WorkspaceIdentity {
  readonly protocolProfile: ProtocolProfile;
}

/** One computer, whatever its workspace. */
export const pcCacheOwner = (identity: ComputerIdentity): string | null => ownerOrNull({ ...identity, workspacePath: '' }, 'pc');

/** One workspace on one computer. */
export const workspaceSnapshotOwner = (identity: WorkspaceIdentity): string | null => ownerOrNull(identity, 'pc');

export const cloudSnapshotOwner = (identity: AccountIdentity): string | null =>
  ownerOrNull({ ...identity, deviceId: '', workspacePath: '' }, 'cloud');

/** The account, as the choice of a computer is kept for it. */
export function deviceChoiceOwner({ accountId, environment, accountBaseUrl, serverBaseUrl }: AccountIdentity): string | null {
  if (!accountId || !environment || !accountBaseUrl.trim() || !serverBaseUrl.trim()) return null;
  return JSON.stringify(['orvo.mobile.device-choice.v1', accountId, environment, trimmedBase(accountBaseUrl), trimmedBase(serverBaseUrl)]);
}

/** One stream of events and its cursor. */
export function realtimeScope(identity: RealtimeIdentity): string {
  const { accountId, environment, accountBaseUrl, serverBaseUrl, deviceId, workspacePath, protocolProfile } = identity;
  const workspace = protocolProfile === 'mobile-sync-v1' ? 'all' : workspacePath;
  return JSON.stringify([accountId, environment, accountBaseUrl, serverBaseUrl, deviceId, workspace, protocolProfile, 'agent-events']);
}

/** Under which the last roster of computers is kept. */
export const knownDevicesKey = ({ environment, accountBaseUrl, serverBaseUrl, accountId }: AccountIdentity) =>
  [environment, accountBaseUrl, serverBaseUrl, accountId ?? ''].join('|');

const computerKey = ({ accountId, environment, accountBaseUrl, serverBaseUrl, deviceId }: ComputerIdentity) =>
  JSON.stringify([accountId, environment, accountBaseUrl, serverBaseUrl, deviceId]);

export const lanRenewOwner = computerKey;
export const chatAttachmentOwner = computerKey;

export const telemetryQueueOwner = ({ accountId, environment, accountBaseUrl, deviceId }: ComputerIdentity) =>
  JSON.stringify([accountId ?? '', environment, accountBaseUrl, deviceId]);

/** Tags the traffic that was metered for an owner. */
export const trafficRequestOwner = (owner: string | null): string | null => (owner === null ? null : sha256HexOfText(owner).slice(0, 16));

/** One preparation of a direct way to the computer; it ends as soon as this text changes. */
export function directScopeKey(
  identity: ComputerIdentity,
  network: { readonly networkType: string; readonly networkRevision: number; readonly remotePreference: string },
): string {
  const { accountId, environment, accountBaseUrl, serverBaseUrl, deviceId } = identity;
  const { networkType, networkRevision, remotePreference } = network;
  const owner = [accountId ?? 'signed-out', environment, accountBaseUrl, serverBaseUrl, deviceId];
  return [...owner, networkType, networkRevision, remotePreference].join('|');
}

/** Whom a prompt belongs to, from the moment the user pressed send. */
export interface OutboxScope extends ComputerIdentity {
  /** The workspace on the computer; empty until it is known. */
  readonly directory: string;
}

export function outboxScopeOf(identity: ComputerIdentity, directory: string): OutboxScope {
  const { accountId, environment, accountBaseUrl, serverBaseUrl, deviceId } = identity;
  return { accountId, environment, accountBaseUrl, serverBaseUrl, deviceId, directory };
}

/** The same, as owners' names are made of it. */
export const identityOfScope = ({ directory, ...scope }: OutboxScope): WorkspaceIdentity => ({ ...scope, workspacePath: directory });

export const outboxScopeKey = ({ accountId, environment, accountBaseUrl, serverBaseUrl, deviceId, directory }: OutboxScope) =>
  JSON.stringify([accountId, environment, accountBaseUrl, serverBaseUrl, deviceId, directory]);

export interface LinkOwner {
  readonly accountId: string;
  readonly deviceId: string;
  readonly environment: string;
  readonly scope: 'control-plane';
}

export const linkOwner = ({ accountId, deviceId, environment }: ComputerIdentity): LinkOwner | null =>
  accountId && deviceId ? { accountId, deviceId, environment, scope: 'control-plane' } : null;

interface ReadinessOwner {
  readonly accountId: string;
  readonly deviceId: string;
  readonly scope: string;
  readonly env: string;
}

export const readinessOwner = ({ accountId, deviceId, workspacePath, environment }: WorkspaceIdentity): ReadinessOwner | null =>
  accountId && deviceId ? { accountId, deviceId, scope: workspacePath || 'pc', env: environment } : null;

/** The eight parts of a computer's owner key; null for any other text. */
export function partsOfPcOwner(owner: string): readonly string[] | null {
  const parts = parseJson(owner);
  return Array.isArray(parts) && parts.length === 8 && parts[0] === SNAPSHOT_OWNER_TAG && parts[1] === 'pc' ? parts : null;
}

/** The same for every workspace of one computer; null for a key that names no computer. */
export function pcIdentityOf(owner: string): string | null {
  const parts = partsOfPcOwner(owner);
  if (parts === null || !parts.every((part) => typeof part === 'string')) return null;
  return parts[2] && parts[3] && parts[6] ? JSON.stringify(parts.slice(0, 7)) : null;
}
