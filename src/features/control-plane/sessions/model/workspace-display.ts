// The computer's workspaces as it tells them, and as the phone keeps them.
import { isFlag, isNumber, isRecord, isText } from '../../../../../lib/json';
import { projectWorkspaceSelection } from '../../../../../shared/agent-contract/workspace-selection';
import type { WorkspaceMetaEntry } from '../../core/state';

export interface WorkspaceDisplay {
  readonly current: string;
  /** Newest first. */
  readonly recents: readonly string[];
  readonly meta: Readonly<Record<string, WorkspaceMetaEntry>>;
}

const MAX_PATH = 32_768;
const isPath = (value: unknown) => isText(value) && value.trim() !== '' && value.length <= MAX_PATH;

const isMetaEntry = (value: unknown) => {
  if (!isRecord(value)) return false;
  const { pinned, folded, removed } = value;
  return (pinned === undefined || isNumber(pinned)) && [folded, removed].every((flag) => flag === undefined || isFlag(flag));
};

/** Null for what is none: then the phone keeps what it shows. */
export function readWorkspaceDisplay(value: unknown): WorkspaceDisplay | null {
  if (!isRecord(value)) return null;
  const { current, recents = [], meta = {} } = value;
  if (!isPath(current) || !Array.isArray(recents) || !recents.every(isPath)) return null;
  return isRecord(meta) && Object.values(meta).every(isMetaEntry) ? ({ current, recents, meta } as unknown as WorkspaceDisplay) : null;
}

/** Another workspace is the current one. `platform`: of the computer; it decides which paths are the same. */
export const withCurrentWorkspace =
  (path: string, platform: string | undefined) =>
  (shown: WorkspaceDisplay): WorkspaceDisplay =>
    projectWorkspaceSelection(shown, path, platform) as WorkspaceDisplay;
