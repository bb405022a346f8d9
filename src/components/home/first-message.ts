// What the home page has to do with a first message that is on its way, or that did not get through.
import { identityOfScope, workspaceSnapshotOwner } from '../../features/control-plane/core/owner-keys';
import type { DraftSelection } from '../../features/control-plane/prompts/model/draft-selection';
import { creationEntry } from '../../features/control-plane/prompts/model/first-message';
import { restoreOutboxComposer } from '../../features/control-plane/prompts/model/outbox-composer';
import type { PendingFirstMessage } from '../../features/control-plane/prompts/model/pending-first-message';
import type { ComposerAttachment } from '../../features/control-plane/prompts/model/prompt-attachment';
import type { DraftContext } from '../composer/composer-editor';

/** What was written, for the composer. */
interface RestoredMessage {
  readonly text: string;
  readonly attachments: readonly ComposerAttachment[];
  readonly draftSelection: DraftSelection;
}

export type HomeMessage =
  | { readonly fate: 'on its way' | 'unclear'; readonly pending: PendingFirstMessage }
  /** It never was saved: the draft is still there. */
  | { readonly fate: 'not saved'; readonly pending: PendingFirstMessage }
  /** It is saved, and can be sent only as it is. Null: its files cannot be shown again. */
  | { readonly fate: 'failed'; readonly pending: PendingFirstMessage; readonly restored: RestoredMessage | null };

/** Null for a message of another workspace, computer or account. */
export function homeMessage(pending: PendingFirstMessage | null, draft: DraftContext | null): HomeMessage | null {
  if (pending === null || draft === null) return null;
  const { scope, status, originalOutboxDurable } = pending;
  if (workspaceSnapshotOwner(identityOfScope(scope)) !== draft.ownerKey) return null;
  if (status === 'unconfirmed') return { fate: 'unclear', pending };
  if (status !== 'error') return { fate: 'on its way', pending };
  return originalOutboxDurable ? { fate: 'failed', pending, restored: restore(pending, draft) } : { fate: 'not saved', pending };
}

function restore(pending: PendingFirstMessage, { ownerKey, key }: DraftContext): RestoredMessage | null {
  const { text, attachments, model, thinkingLevel, draftHandoff } = pending;
  const draftSelection = { model, ...(thinkingLevel === null ? {} : { thinkingLevel }) };
  if (draftHandoff === undefined) return attachments.length === 0 ? { text, attachments: [], draftSelection } : null;
  try {
    const draft = restoreOutboxComposer(creationEntry(pending));
    return draft?.ownerKey === ownerKey && draft.key === key ? { text: draft.text, attachments: draft.attachments, draftSelection } : null;
  } catch {
    return null;
  }
}
