// Under whose name saved data lies. The texts are stored and hashed: they must not change by a character.
//
//   pc     ["orvo.mobile.owner.v1","pc",account,environment,account service,server,computer,workspace]
//   cloud  ["orvo.mobile.owner.v1","cloud",account,environment,account service]
import { codedError } from '../../../../lib/coded-error';
import { withoutEnd } from '../../../../lib/cut-text';

/** Who is signed in, and where; see `identityOf`. */
export interface AccountIdentity {
  readonly accountId: string | null;
  readonly environment: string;
  readonly accountBaseUrl: string;
  readonly serverBaseUrl: string;
}

export interface ComputerIdentity extends AccountIdentity {
  readonly deviceId: string;
}

export interface WorkspaceIdentity extends ComputerIdentity {
  readonly workspacePath: string;
}

export type SnapshotOwnerKind = 'pc' | 'cloud';

export const SNAPSHOT_OWNER_TAG = 'orvo.mobile.owner.v1';

export const trimmedBase = (url: string) => withoutEnd(url.trim(), '/');

export function buildSnapshotOwner(identity: WorkspaceIdentity, kind: SnapshotOwnerKind = 'pc'): string {
  const { accountId, environment, accountBaseUrl, serverBaseUrl, deviceId, workspacePath } = identity;
  const needed =
    kind === 'cloud' ? [accountId, environment, accountBaseUrl] : [accountId, environment, accountBaseUrl, serverBaseUrl, deviceId];
  if (!needed.every(Boolean)) throw codedError('snapshot_owner_incomplete');
  const shared = [SNAPSHOT_OWNER_TAG, kind, accountId, environment, trimmedBase(accountBaseUrl)];
  return JSON.stringify(kind === 'cloud' ? shared : [...shared, trimmedBase(serverBaseUrl), deviceId, workspacePath]);
}

export interface SignedInState {
  readonly runtimeConfig: Omit<WorkspaceIdentity, 'accountId'>;
  readonly accountUser: { readonly id: string } | null;
}

/** For whom the app works in a state of the store: what all owner keys are made of. */
export const identityOf = ({ runtimeConfig, accountUser }: SignedInState): WorkspaceIdentity => ({
  ...runtimeConfig,
  accountId: accountUser?.id ?? null,
});

export const snapshotOwnerFromState = (state: SignedInState, kind: SnapshotOwnerKind = 'pc'): string | null =>
  ownerOrNull(identityOf(state), kind);

/** The owner, or null while a part of its name is missing. */
export function ownerOrNull(identity: WorkspaceIdentity, kind: SnapshotOwnerKind): string | null {
  try {
    return buildSnapshotOwner(identity, kind);
  } catch {
    return null;
  }
}
