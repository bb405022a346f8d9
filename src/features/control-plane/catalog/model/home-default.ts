// With which model and thinking level the next session of the chosen workspace starts, as the phone knows it.
import { isSameModel } from '../../../../../shared/agent-contract/home-defaults';
import type { ModelSelection } from '../../../../../shared/agent-contract/mobile-sync/catalog';
import { workspaceSnapshotOwner } from '../../core/owner-keys';
import { identityOf } from '../../core/snapshot-owner';
import type { AgentCatalog, RuntimeData } from '../../core/state';

export interface WorkspaceHomeDefaultsState {
  /** The workspace that it belongs to, of one computer and account. */
  readonly ownerKey: string | null;
  readonly status: 'loading' | 'ready' | 'saving' | 'error';
  readonly model: ModelSelection | null;
  readonly thinkingLevel: string | null;
  /** 0 while the computer keeps none for the workspace. */
  readonly revision: number;
  /** A text for the user. */
  readonly error: string | null;
}

export const NO_HOME_DEFAULT: WorkspaceHomeDefaultsState = {
  ownerKey: null,
  status: 'loading',
  model: null,
  thinkingLevel: null,
  revision: 0,
  error: null,
};

type Place = Pick<RuntimeData, 'accountUser' | 'runtimeConfig' | 'currentWorkspacePath'>;

/** The workspace in which new sessions start; empty while none is known. */
export const homeWorkspace = ({ currentWorkspacePath, runtimeConfig }: Omit<Place, 'accountUser'>): string =>
  currentWorkspacePath || runtimeConfig.workspacePath;

/** Names that workspace among all computers and accounts; null while a part of the name is missing. */
export function homeDefaultsOwnerKey(state: Place): string | null {
  const workspacePath = homeWorkspace(state);
  return workspacePath === '' ? null : workspaceSnapshotOwner({ ...identityOf(state), workspacePath });
}

/** Null while nobody knows them. */
export function homeThinkingCapabilities(model: ModelSelection | null, catalog: AgentCatalog | null): readonly string[] | null {
  const found = catalog?.models.find((one) => isSameModel(one, model));
  return found?.capabilities.reasoningLevels ?? null;
}
