// What is put into a draft beside the text, and taken out again. A composer that shows the draft hears of it.
import type { Drafts } from '../../features/control-plane/prompts/drafts/create-drafts';
import { composerAttachmentKey } from '../../features/control-plane/prompts/model/composer-attachment';
import type { ComposerAttachment } from '../../features/control-plane/prompts/model/prompt-attachment';
import { SMALL_IMAGE_MAX_PER_PROMPT } from '../../features/control-plane/prompts/model/small-prompt-image';
import type { ComposerEditor, DraftContext } from './composer-editor';
import { attachmentErrorText, imageLimitText, reasonOf } from './composer-errors';
import { composerTexts as texts } from './texts';

export function createAttaching({ store, desk }: ComposerEditor, drafts: Drafts) {
  const { props, isCurrentScope, edit } = desk;
  const report = (text: string) => {
    props().report(text);
  };
  const isOther = (a: ComposerAttachment) => (b: ComposerAttachment) => composerAttachmentKey(a) !== composerAttachmentKey(b);
  const inBox = async ({ ownerKey, key }: DraftContext) => (await drafts.loadComposerDraft(ownerKey, key))?.attachments ?? [];

  return {
    inBox,

    /** Answers whether the draft has taken it. */
    async attach(attachment: ComposerAttachment, draft: DraftContext): Promise<boolean> {
      try {
        // Whoever attaches it may have put it into the draft already.
        const others = (await inBox(draft)).filter(isOther(attachment));
        if (attachment.kind === 'image' && others.filter(({ kind }) => kind === 'image').length >= SMALL_IMAGE_MAX_PER_PROMPT) {
          report(imageLimitText());
          return false;
        }
        await drafts.changeComposerDraft(draft.ownerKey, draft.key, { kind: 'attachment', attachment });
        return true;
      } catch (error) {
        report(attachmentErrorText(error));
        return false;
      }
    },

    /** Tells in the text of something that cannot be attached itself. */
    async addNote(note: string, { ownerKey, key }: DraftContext): Promise<void> {
      try {
        await drafts.changeComposerDraft(ownerKey, key, { kind: 'note', note });
      } catch (error) {
        report(reasonOf(error) || texts.noteNotSaved);
      }
    },

    /** The draft is saved without it before its bytes go. */
    async remove(attachment: ComposerAttachment): Promise<void> {
      const { sending, attachments, scope } = store.getState();
      if (sending !== 'no') return;
      const { context } = props();
      try {
        void edit({ attachments: attachments.filter(isOther(attachment)) });
        await desk.flush();
        const { localRef } = attachments.find((one) => !isOther(attachment)(one)) ?? {};
        if (context !== null && localRef !== undefined) await drafts.releaseDraftAttachmentBytes(localRef, context.key);
      } catch (error) {
        if (isCurrentScope(scope)) report(attachmentErrorText(error));
      }
    },
  };
}
