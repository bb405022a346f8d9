// What others may do to a draft while the composer shows it: add an attachment or a line of text.
import { composerAttachmentKey, isComposerAttachment } from '../../model/composer-attachment';
import { DraftIntegrityError } from '../../model/draft-integrity-error';
import type { ComposerAttachment } from '../../model/prompt-attachment';
import type { DraftContent } from './composer-draft';

/**
 * What a composer hears that shows the draft: a change; that it was sent, except for the files in `staying`; or that another page of the
 * app has saved it.
 */
export type DraftNews =
  | DraftChange
  | { readonly kind: 'sent'; readonly text: string; readonly staying: Attachments }
  | { readonly kind: 'elsewhere' };

export type DraftChange =
  | { readonly kind: 'attachment'; readonly attachment: ComposerAttachment }
  /** An attachment that it holds has come to the computer. */
  | { readonly kind: 'staged'; readonly attachment: ComposerAttachment }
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
    case 'note':
      return { ...content, ...withNote(content, change.note) };
  }
}

const holds = (held: Attachments, attachment: ComposerAttachment): boolean =>
  held.some((one) => composerAttachmentKey(one) === composerAttachmentKey(attachment));

/** In the place of the same attachment, or at the end. */
function putAttachment(held: Attachments, attachment: ComposerAttachment): Attachments {
  const key = composerAttachmentKey(attachment);
  const at = key === '' ? -1 : held.findIndex((one) => composerAttachmentKey(one) === key);
  return at < 0 ? [...held, attachment] : held.map((one, index) => (index === at ? attachment : one));
}

/** Below the text, on a line of its own; where there is none one goes on behind it. */
function withNote({ text, selection }: DraftContent, note: string): Pick<DraftContent, 'text' | 'selection'> {
  if (text.trim() !== '') return { text: `${text}\n${note}`, selection };
  return { text: note, selection: { start: note.length, end: note.length } };
}

/** The same shared file was taken before: only its own copy may follow it, and never one that is less far on its way. */
function isKnownShare(held: Attachments, { shareImportId, localRef, stagingId }: ComposerAttachment): boolean {
  const known = shareImportId === undefined ? undefined : held.find((one) => one.shareImportId === shareImportId);
  if (known === undefined) return false;
  const isSameCopy = localRef !== undefined && known.localRef?.leaseId === localRef.leaseId;
  return !isSameCopy || (known.stagingId !== '' && stagingId === '');
}
