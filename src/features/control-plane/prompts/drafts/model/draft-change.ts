// What others may do to a draft while the composer shows it: add an attachment, a batch of small pictures, or a line of text.
import { composerAttachmentKey, isComposerAttachment } from '../../model/composer-attachment';
import { DraftIntegrityError } from '../../model/draft-integrity-error';
import type { ComposerAttachment } from '../../model/prompt-attachment';
import { S5_STAGING_REF, SMALL_IMAGE_MAX_PER_PROMPT } from '../../model/small-prompt-image';
import type { DraftContent } from './composer-draft';

/** What a composer hears that shows the draft: a change, or that it is gone with the prompt that took it along. */
export type DraftNews = DraftChange | { readonly kind: 'sent'; readonly text: string };

export type DraftChange =
  | { readonly kind: 'attachment'; readonly attachment: ComposerAttachment }
  /** An attachment that it holds has come to the computer. */
  | { readonly kind: 'staged'; readonly attachment: ComposerAttachment }
  | { readonly kind: 'inline-batch'; readonly attachments: readonly ComposerAttachment[] }
  | { readonly kind: 'note'; readonly note: string };

type Attachments = readonly ComposerAttachment[];

/** Answers the very same content when the change is already in it. */
export function applyDraftChange(content: DraftContent, change: DraftChange, ownerKey: string): DraftContent {
  switch (change.kind) {
    case 'staged':
    case 'attachment': {
      const { attachment } = change;
      if (!isComposerAttachment(attachment, ownerKey)) throw new DraftIntegrityError('draft_payload_invalid');
      // The user may have taken it out meanwhile.
      if (change.kind === 'staged' && !holds(content.attachments, attachment)) return content;
      return isKnownShare(content.attachments, attachment)
        ? content
        : { ...content, attachments: putAttachment(content.attachments, attachment) };
    }
    case 'inline-batch':
      if (!change.attachments.every((attachment) => isComposerAttachment(attachment, ownerKey)))
        throw new DraftIntegrityError('draft_payload_invalid');
      return { ...content, attachments: appendInlineBatch(content.attachments, change.attachments, SMALL_IMAGE_MAX_PER_PROMPT) };
    case 'note':
      return { ...content, text: withNote(content.text, change.note) };
  }
}

const holds = (held: Attachments, attachment: ComposerAttachment): boolean =>
  held.some((one) => composerAttachmentKey(one) === composerAttachmentKey(attachment));

/** In the place of the same attachment, or at the end. */
export function putAttachment(held: Attachments, attachment: ComposerAttachment): Attachments {
  const key = composerAttachmentKey(attachment);
  const at = key === '' ? -1 : held.findIndex((one) => composerAttachmentKey(one) === key);
  return at < 0 ? [...held, attachment] : held.map((one, index) => (index === at ? attachment : one));
}

/** Below the text, on a line of its own. */
const withNote = (text: string, note: string): string => (text.trim() === '' ? note : `${text}\n${note}`);

/** Adds small pictures that go with the prompt itself. A picture is added once; more of them than a prompt takes are refused. */
export function appendInlineBatch(held: Attachments, batch: Attachments, limit: number): Attachments {
  if (!batch.every(isInlinePicture)) throw new DraftIntegrityError('draft_payload_invalid');
  const known = new Set(held.map(composerAttachmentKey));
  const added = batch.filter((attachment) => {
    const key = composerAttachmentKey(attachment);
    return !known.has(key) && known.add(key);
  });
  const all = added.length === 0 ? held : [...held, ...added];
  if (all.filter(({ kind }) => kind === 'image').length > limit) throw new DraftIntegrityError('draft_image_limit');
  return all;
}

function isInlinePicture({ stagingId, inlineDataUrl, mime, localRef }: ComposerAttachment): boolean {
  if (localRef !== undefined) return false;
  if (inlineDataUrl) return stagingId.startsWith('inline:');
  return inlineDataUrl === undefined && S5_STAGING_REF.test(stagingId) && mime.startsWith('image/');
}

/** The same shared file was taken before: only its own copy may follow it, and never one that is less far on its way. */
function isKnownShare(held: Attachments, { shareImportId, localRef, stagingId }: ComposerAttachment): boolean {
  const known = shareImportId === undefined ? undefined : held.find((one) => one.shareImportId === shareImportId);
  if (known === undefined) return false;
  const isSameCopy = localRef !== undefined && known.localRef?.leaseId === localRef.leaseId;
  return !isSameCopy || (known.stagingId !== '' && stagingId === '');
}
