// Which draft shared files go into, or what has to come first.
import { identityOfScope } from '../control-plane/core/owner-keys';
import { identityOf, ownerOrNull } from '../control-plane/core/snapshot-owner';
import type { RuntimeData } from '../control-plane/core/state';
import type { ShareTarget } from './shared-files';

type Gate = 'loading' | 'signed-out' | 'first-message' | 'no-workspace';

export function shareGate(state: RuntimeData): ShareTarget | Gate {
  const { hydrated, accountUser, currentWorkspacePath, runtimeConfig, pendingFirstMessage } = state;
  if (!hydrated) return 'loading';
  if (accountUser === null) return 'signed-out';
  const workspacePath = currentWorkspacePath || runtimeConfig.workspacePath;
  const ownerKey = workspacePath === '' ? null : ownerOrNull({ ...identityOf(state), workspacePath }, 'pc');
  if (ownerKey === null) return 'no-workspace';
  // The draft would change under a message that is still on its way.
  const waits =
    pendingFirstMessage?.originalOutboxDurable === true && ownerOrNull(identityOfScope(pendingFirstMessage.scope), 'pc') === ownerKey;
  return waits ? 'first-message' : { ownerKey, key: `home:${workspacePath}` };
}
