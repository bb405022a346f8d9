// When the user chooses another workspace, what is written on the home page goes along, unless something is written there already. Text
// and files are moved one after another, each from one place to the other in one step: found in both it would be sent twice.
import { sameFact } from '../../../../../lib/same-fact';
import { workspaceSnapshotOwner } from '../../core/owner-keys';
import type { ComputerIdentity } from '../../core/snapshot-owner';
import type { ComposerAttachment } from '../model/prompt-attachment';
import type { ComposerDraftStore } from './composer-draft-store';
import type { DraftByteStore } from './draft-byte-store';
import { isEmptyDraft } from './model/composer-draft';
import type { DraftContent } from './model/composer-draft';
import { composerDraftKey } from './model/draft-key';

function homeOf(identity: ComputerIdentity, workspacePath: string) {
  const [ownerKey, key] = [workspaceSnapshotOwner({ ...identity, workspacePath }), composerDraftKey(undefined, workspacePath)];
  return ownerKey === null || key === null ? null : { ownerKey, key };
}

/** What stays behind; null when the piece is not there any more. */
const withoutText = (text: string) => (draft: DraftContent) =>
  draft.text === text ? { ...draft, text: '', selection: { start: 0, end: 0 } } : null;
const withoutFile = (file: ComposerAttachment) => (draft: DraftContent) => {
  const attachments = draft.attachments.filter((one) => !sameFact(one, file));
  return attachments.length < draft.attachments.length ? { ...draft, attachments } : null;
};

/** `settled`: when nobody writes the draft or sends it at this very moment. */
export function createCarryDraft(drafts: ComposerDraftStore, draftBytes: DraftByteStore, settled: (key: string) => Promise<unknown>) {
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
    await settled(from.key);
    const [draft, there] = [await drafts.load(from.ownerKey, from.key), await drafts.load(to.ownerKey, to.key)];
    if (draft === null || isEmptyDraft(draft) || (there !== null && !isEmptyDraft(there))) return;
    const { text, attachments } = draft;
    // Whoever is there already sees them come, the words first: files take their time.
    if (text !== '' && !(await drafts.pass(from, to, { kind: 'note', note: text }, withoutText(text)))) return;
    for (const attachment of attachments) {
      const copy = await copied(attachment, to.ownerKey, to.key);
      const isThere = await drafts.pass(from, to, { kind: 'attachment', attachment: copy }, withoutFile(attachment));
      const [{ localRef: unused }, { key }] = isThere ? [attachment, from] : [copy, to];
      if (unused !== undefined) await draftBytes.releaseDraft(unused, key);
    }
  };
}
