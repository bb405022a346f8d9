// Deletes a draft once its prompt is saved completely. The prompt takes over the copies of its attachments first, so that nobody
// clears them away in between.
import { sameFact } from '../../../../../lib/same-fact';
import { identityOfScope, pcIdentityOf } from '../../core/owner-keys';
import { buildSnapshotOwner } from '../../core/snapshot-owner';
import type { OutboxStore } from '../../storage/outbox-store';
import type { DraftHandoff } from '../model/draft-handoff';
import { DraftIntegrityError } from '../model/draft-integrity-error';
import { isSameChoice } from '../model/draft-selection';
import type { OutboxEntry } from '../model/outbox-entry';
import { toPromptAttachment } from '../model/prompt-attachment';
import type { ComposerDraftStore } from './composer-draft-store';
import type { DraftByteStore } from './draft-byte-store';

interface ConsumeDeps {
  readonly draftBytes: DraftByteStore;
  readonly composerDrafts: ComposerDraftStore;
  readonly loadOutbox: OutboxStore['loadOutbox'];
}

export function createConsumeDraftHandoff({ draftBytes, composerDrafts, loadOutbox }: ConsumeDeps) {
  /** Answers false when the user has written on since: the draft stays, and the prompt carries what was sent. */
  return async function consumeDraftHandoff(handoff: DraftHandoff, clientRequestId: string): Promise<boolean> {
    const outbox = await loadOutbox();
    requireSame(
      outbox.find((entry) => entry.clientRequestId === clientRequestId),
      handoff,
    );
    const copies = handoff.attachments.flatMap(({ localRef }) => localRef ?? []);
    for (const copy of copies) {
      if (copy.ownerKey !== handoff.ownerKey) throw new DraftIntegrityError('draft_attachment_owner');
      await draftBytes.retainOutbox(copy, clientRequestId);
    }
    const isConsumed = await composerDrafts.consume(handoff);
    // The prompt is safe. What the draft still holds is found by the next start.
    if (isConsumed) for (const copy of copies) await draftBytes.releaseDraft(copy, handoff.key).catch(() => undefined);
    return isConsumed;
  };
}

/** Whether the saved prompt says all that the draft said. */
function requireSame(entry: OutboxEntry | undefined, handoff: DraftHandoff): void {
  if (entry?.scope === undefined || entry.payloadVersion !== 1 || entry.text !== handoff.text.trim())
    throw new DraftIntegrityError('draft_outbox_unverified');
  const computer = pcIdentityOf(handoff.ownerKey);
  if (computer === null) throw new DraftIntegrityError('draft_owner_invalid');
  const { scope, attachments = [] } = entry;
  if (pcIdentityOf(buildSnapshotOwner(identityOfScope(scope))) !== computer) throw new DraftIntegrityError('draft_outbox_owner');
  if (!sameFact(attachments, handoff.attachments.map(toPromptAttachment))) throw new DraftIntegrityError('draft_outbox_payload');
  if (!hasSameSelection(entry, handoff)) throw new DraftIntegrityError('draft_outbox_selection');
}

function hasSameSelection(entry: OutboxEntry, { ownerKey, key, draftSelection }: DraftHandoff): boolean {
  if (draftSelection === undefined) return true;
  const { composer, creationArgs, model, thinkingLevel } = entry;
  if (creationArgs === undefined && model === undefined && thinkingLevel === undefined)
    return composer?.ownerKey === ownerKey && composer.key === key && sameFact(composer.draftSelection, draftSelection);
  return isSameChoice(draftSelection, { model, thinkingLevel });
}
