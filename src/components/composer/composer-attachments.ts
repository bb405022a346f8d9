// What is put into the draft beside the text, and taken out again.
import type { Drafts } from '../../features/control-plane/prompts/drafts/create-drafts';
import { putAttachment } from '../../features/control-plane/prompts/drafts/model/draft-change';
import { composerAttachmentKey } from '../../features/control-plane/prompts/model/composer-attachment';
import type { ComposerAttachment } from '../../features/control-plane/prompts/model/prompt-attachment';
import { SMALL_IMAGE_MAX_PER_PROMPT } from '../../features/control-plane/prompts/model/small-prompt-image';
import type { ComposerEditor } from './composer-editor';
import { attachmentErrorText, imageLimitText, reasonOf } from './composer-errors';
import { composerTexts as texts } from './texts';

export function createAttaching({ store, desk }: ComposerEditor, drafts: Drafts) {
  const { props, isCurrentScope, edit } = desk;
  const without = (key: string) => store.getState().attachments.filter((one) => composerAttachmentKey(one) !== key);

  return {
    /** Shows the attachment at once; when the draft cannot take it, it goes again. Answers whether it stays. */
    async attach(attachment: ComposerAttachment): Promise<boolean> {
      const { attachments, scope } = store.getState();
      const { context, report } = props();
      const key = composerAttachmentKey(attachment);
      // Whoever attaches it may have put it into the draft already, so that it stands here before.
      if (attachment.kind === 'image' && without(key).filter(({ kind }) => kind === 'image').length >= SMALL_IMAGE_MAX_PER_PROMPT) {
        report(imageLimitText());
        return false;
      }
      const next = putAttachment(attachments, attachment);
      if (context === null) {
        await edit({ attachments: next });
        return true;
      }
      store.setState({ attachments: next });
      try {
        await drafts.changeComposerDraft(context.ownerKey, context.key, { kind: 'attachment', attachment });
        return true;
      } catch (error) {
        if (!isCurrentScope(scope)) return false;
        const before = attachments.find((one) => composerAttachmentKey(one) === key);
        store.setState({ attachments: before === undefined ? without(key) : putAttachment(store.getState().attachments, before) });
        report(attachmentErrorText(error));
        return false;
      }
    },

    /** What has become of an attachment on its way; nothing when the user has taken it out. */
    async remember(attachment: ComposerAttachment): Promise<void> {
      const { context } = props();
      if (context !== null) await drafts.changeComposerDraft(context.ownerKey, context.key, { kind: 'staged', attachment });
    },

    /** Tells in the text of something that cannot be attached itself. */
    async addNote(note: string): Promise<void> {
      const { context, report } = props();
      const { scope } = store.getState();
      if (context === null) {
        desk.insert(note);
        return;
      }
      try {
        await drafts.changeComposerDraft(context.ownerKey, context.key, { kind: 'note', note });
      } catch (error) {
        if (isCurrentScope(scope)) report(reasonOf(error) || texts.noteNotSaved);
      }
    },

    /** The draft is saved without it before its bytes go. */
    async remove(attachment: ComposerAttachment): Promise<void> {
      const { sending, attachments, scope } = store.getState();
      if (sending !== 'no') return;
      const key = composerAttachmentKey(attachment);
      const { context, report } = props();
      try {
        void edit({ attachments: without(key) });
        await desk.flush();
        for (const { localRef } of attachments.filter((one) => composerAttachmentKey(one) === key))
          if (context !== null && localRef !== undefined) await drafts.releaseDraftAttachmentBytes(localRef, context.key);
      } catch (error) {
        if (isCurrentScope(scope)) report(attachmentErrorText(error));
      }
    },
  };
}
