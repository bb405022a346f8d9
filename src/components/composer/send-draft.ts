// The way of what was written out of the composer.
//
//   attachments are brought on their way ──▶ the draft is saved and handed over ──▶ the screen sends ──▶ the composer is emptied
//
// Whatever the user changes before the screen has it ends the send: nothing leaves that is not what stands there.
import { isAbort, tellUser } from '../../../lib/coded-error';
import type { Drafts } from '../../features/control-plane/prompts/drafts/create-drafts';
import type { DraftHandoff } from '../../features/control-plane/prompts/model/draft-handoff';
import { type ComposerAttachment, toPromptAttachment } from '../../features/control-plane/prompts/model/prompt-attachment';
import { isInCloud, MIXED_IMAGES, refusedAttachments } from '../../features/control-plane/prompts/model/refused-attachments';
import type { Bringing } from './bring-files';
import type { ComposerEditor, DraftContext } from './composer-editor';
import { attachmentErrorText } from './composer-errors';
import { composerTexts as texts } from './texts';

/** Nothing returned: it was taken at once. A promise settles when the prompt is safe, or fails with a text for the user. */
export type OnSend = (text: string, attachments: readonly ComposerAttachment[], draftHandoff?: DraftHandoff) => void | Promise<unknown>;

export function createSender({ store, desk }: ComposerEditor, drafts: Drafts, { admit, picked, stage }: Bringing) {
  const { guard, isCurrentScope } = desk;

  const sendDraft = async ({ ownerKey, key }: DraftContext, onSend: OnSend, signal: AbortSignal) => {
    const place = guard.capture();
    if (!(await picked()) || !guard.sameOwner(place)) return;
    guard.edited();
    const token = guard.capture();
    const content = desk.snapshot();
    // Before anybody waits or pays for a file that could not go with the others.
    const hasFile = content.attachments.some(({ kind }) => kind === 'file');
    if (hasFile && content.attachments.map(toPromptAttachment).some(isInCloud)) throw tellUser(MIXED_IMAGES);
    await admit(content.attachments, signal);
    if (!guard.current(token)) return;
    const attachments = await Promise.all(content.attachments.map((attachment) => stage(attachment, ownerKey, signal)));
    if (!guard.current(token)) return;
    // What no prompt can carry together stays here, where the user can part it.
    const refusal = refusedAttachments(attachments.map(toPromptAttachment));
    if (refusal !== undefined) throw tellUser(refusal);
    await desk.flush();
    if (!guard.current(token)) return;
    const handoff = await drafts.prepareDraftHandoff(ownerKey, key, { ...content, attachments });
    if (!guard.sameOwner(token)) return;
    if (!guard.current(token)) {
      await desk.save();
      return;
    }
    store.setState({ sending: 'waiting' });
    await onSend(content.text.trim(), attachments, handoff);
    if (guard.current(token)) desk.clear();
  };

  const sendPlain = async (onSend: OnSend) => {
    const token = guard.capture();
    const { text, attachments } = desk.snapshot();
    const sent = onSend(text.trim(), attachments);
    if (sent !== undefined) {
      store.setState({ sending: 'waiting' });
      await sent;
    }
    if (guard.current(token) && desk.props().focused) desk.clear();
  };

  /** One send at a time. Its failures are told to the user; the content stays. */
  return async function send(onSend: OnSend): Promise<void> {
    const { context } = desk.props();
    const { scope, sending } = store.getState();
    if (sending !== 'no') return;
    const controller = new AbortController();
    try {
      if (context === null) await sendPlain(onSend);
      else {
        store.setState({ sending: 'preparing' });
        await sendDraft(context, onSend, controller.signal);
      }
    } catch (error) {
      const fallback = context === null ? texts.sendFailed : texts.preparationFailed;
      if (isCurrentScope(scope) && !isAbort(error)) desk.props().report(attachmentErrorText(error, fallback));
    } finally {
      controller.abort();
      store.setState({ sending: 'no' });
    }
  };
}
