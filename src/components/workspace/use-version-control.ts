import { useEffect } from 'react';
import { entryOf } from '../../../lib/records';
import type { VersionControlEntry } from '../../features/control-plane/core/state';
import { useOrvoStore } from '../shell/app-core';

const NOTHING: readonly VersionControlEntry[] = [];

/** Under which version control a directory of the computer is, as far as that is known. It is asked while somebody looks. */
export function useVersionControl(directory: string, isSeen: boolean): readonly VersionControlEntry[] {
  const probe = useOrvoStore((state) => state.probeWorkspaceVcs);
  const isConnected = useOrvoStore((state) => state.connectionState === 'connected');
  const known = useOrvoStore((state) => entryOf(state.vcsByWorkspace, directory));
  useEffect(() => {
    if (directory !== '' && isSeen && isConnected) void probe(directory);
  }, [directory, isSeen, isConnected, probe]);
  return known ?? NOTHING;
}
