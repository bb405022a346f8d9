// What the home page has to do with a first message that is on its way, or that did not get through.
import { identityOfScope, pcIdentityOf, workspaceSnapshotOwner } from '../../features/control-plane/core/owner-keys';
import type { PendingFirstMessage } from '../../features/control-plane/prompts/model/pending-first-message';
import type { DraftContext } from '../composer/composer-editor';

export interface HomeMessage {
  /**
   * "failed": the text stands in the composer again. "kept": it could not be put there, and can be sent only as it is. "elsewhere": it
   * has failed, and waits in the workspace that it was written for.
   */
  readonly fate: 'on its way' | 'unclear' | 'failed' | 'kept' | 'elsewhere';
  readonly pending: PendingFirstMessage;
}

/** Null for a message of another computer or account, and for one of another workspace unless it has failed. */
export function homeMessage(pending: PendingFirstMessage | null, draft: DraftContext | null): HomeMessage | null {
  if (pending === null || draft === null) return null;
  const { scope, status, originalOutboxDurable: isSaved } = pending;
  const owner = workspaceSnapshotOwner(identityOfScope(scope));
  if (owner === null || pcIdentityOf(owner) !== pcIdentityOf(draft.ownerKey)) return null;
  if (owner !== draft.ownerKey) return status === 'error' ? { fate: 'elsewhere', pending } : null;
  if (status === 'error') return { fate: isSaved ? 'kept' : 'failed', pending };
  return { fate: status === 'unconfirmed' ? 'unclear' : 'on its way', pending };
}
