// What was written at home goes along when the user chooses another workspace, as long as nothing is written there. An end of the app on
// the way leaves it in both places: rather twice than lost.
import { workspaceSnapshotOwner } from '../../core/owner-keys';
import type { ComputerIdentity } from '../../core/snapshot-owner';
import type { ComposerAttachment } from '../model/prompt-attachment';
import type { ComposerDraftStore } from './composer-draft-store';
import type { DraftByteStore } from './draft-byte-store';
import type { DraftContent } from './model/composer-draft';
import { composerDraftKey } from './model/draft-key';

function homeOf(identity: ComputerIdentity, workspacePath: string) {
  const [ownerKey, key] = [workspaceSnapshotOwner({ ...identity, workspacePath }), composerDraftKey(undefined, workspacePath)];
  return ownerKey === null || key === null ? null : { ownerKey, key };
}

const isEmpty = (draft: DraftContent | null) => draft === null || (draft.text.trim() === '' && draft.attachments.length === 0);

export function createCarryDraft(drafts: ComposerDraftStore, draftBytes: DraftByteStore) {
  /** Each workspace has copies of its own. */
  const copied = async (attachment: ComposerAttachment, ownerKey: string, key: string): Promise<ComposerAttachment> => {
    const { localRef: ref, shareImportId } = attachment;
    if (ref === undefined) return attachment;
    const { uri, size } = await draftBytes.resolve(ref, false);
    return { ...attachment, localRef: await draftBytes.retain(ownerKey, key, uri, size, shareImportId) };
  };

  return async function carryHomeDraft(identity: ComputerIdentity, ...workspaces: readonly [from: string, to: string]): Promise<void> {
    const [from, to] = workspaces.map((path) => homeOf(identity, path));
    if (!from || !to || from.key === to.key) return;
    const { ownerKey, key } = to;
    const draft = await drafts.load(from.ownerKey, from.key);
    if (draft === null || isEmpty(draft) || !isEmpty(await drafts.load(ownerKey, key))) return;
    // Whoever is there already sees them come, the words first: files take their time.
    if (draft.text !== '') await drafts.applyChange(ownerKey, key, { kind: 'note', note: draft.text });
    for (const attachment of draft.attachments)
      await drafts.applyChange(ownerKey, key, { kind: 'attachment', attachment: await copied(attachment, ownerKey, key) });
    if (!(await drafts.consume(draft))) return;
    for (const { localRef } of draft.attachments) if (localRef !== undefined) await draftBytes.releaseDraft(localRef, from.key);
  };
}
