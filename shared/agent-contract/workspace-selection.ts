// The current workspace of a computer and the ones before it.
import { isRecord, type JsonRecord } from '../../lib/json';
import { sameWorkspaceKey } from './workspace-key';

const WORKSPACE_RECENTS_MAX = 8;

interface WorkspaceSelection {
  readonly current: string;
  /** Newest first, each workspace once. */
  readonly recents: readonly string[];
  /** By path: when it was pinned, whether the user removed it from the list. */
  readonly meta: JsonRecord;
}

/** Choosing a workspace puts it first, and back on the list if it had been removed. */
export function projectWorkspaceSelection(
  { recents, meta }: Pick<WorkspaceSelection, 'recents' | 'meta'>,
  current: string,
  platform?: string,
): WorkspaceSelection {
  const others = recents.filter((path) => !sameWorkspaceKey(path, current, platform));
  return { current, recents: [current, ...others].slice(0, WORKSPACE_RECENTS_MAX), meta: restored(meta, current, platform) };
}

function restored(meta: JsonRecord, current: string, platform: string | undefined): JsonRecord {
  const isBack = ([path, entry]: readonly [string, unknown]) =>
    isRecord(entry) && entry['removed'] === true && sameWorkspaceKey(path, current, platform);
  const entries = Object.entries(meta);
  if (!entries.some(isBack)) return meta;
  return Object.fromEntries(
    entries.flatMap(([path, entry]): readonly (readonly [string, unknown])[] => {
      if (!isBack([path, entry])) return [[path, entry]];
      const { removed: _, ...rest } = entry as JsonRecord;
      return Object.keys(rest).length > 0 ? [[path, rest]] : [];
    }),
  );
}
