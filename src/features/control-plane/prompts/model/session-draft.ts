import { workspaceSnapshotOwner } from '../../core/owner-keys';
import { identityOf } from '../../core/snapshot-owner';
import type { RuntimeData } from '../../core/state';
import { directoryOf } from '../../sessions/model/state/conversation';
import { composerDraftKey } from '../drafts/model/draft-key';

/** Names the draft of a session: null while its workspace or its owner is not known. */
export function sessionDraft(state: Pick<RuntimeData, 'accountUser' | 'runtimeConfig' | 'conversations'>, sessionId: string) {
  const directory = directoryOf(state, sessionId);
  if (directory === '') return null;
  const ownerKey = workspaceSnapshotOwner({ ...identityOf(state), workspacePath: directory });
  const key = ownerKey === null ? null : composerDraftKey(sessionId, directory, ownerKey);
  return ownerKey === null || key === null ? null : { ownerKey, key };
}
