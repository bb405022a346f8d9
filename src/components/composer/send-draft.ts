// How what was written leaves the composer.
//
//   all is in the box ──▶ all may go ──▶ attachments are brought on their way ──▶ the draft is saved and handed over ──▶ the screen
//   sends ──▶ the composer is emptied
//
// Whatever the user changes before the screen has it ends the send: nothing leaves that is not what stands there.
import { isAbort } from '../../../lib/coded-error';
import type { Drafts } from '../../features/control-plane/prompts/drafts/create-drafts';
import type { DraftHandoff } from '../../features/control-plane/prompts/model/draft-handoff';
import type { ComposerAttachment } from '../../features/control-plane/prompts/model/prompt-attachment';
import type { Bringing } from './bring-files';
import type { ComposerEditor, DraftContext, EditorState } from './composer-editor';
import { attachmentErrorText } from './composer-errors';
import { composerTexts as texts } from './texts';

/** Nothing returned: it was taken at once. A promise settles when the prompt is safe, or fails with a text for the user. */
export type OnSend = (text: string, attachments: readonly ComposerAttachment[], draftHandoff?: DraftHandoff) => void | Promise<unknown>;

type Files = EditorState['attachments'];

export function createSender({ store, desk }: ComposerEditor, drafts: Drafts, { admit, stage }: Bringing) {
  const { guard, isCurrentScope } = desk;

  /** Which files can go now, and why not all of them; null when nothing can. */
  const choose = async (files: Files, signal: AbortSignal): Promise<{ readonly going: Files | null; readonly why?: string }> => {
    const refusal = await admit(files, signal);
    if (refusal === null) return { going: files };
    const { text: why, files: refused } = refusal;
    if (refused.length === 0) return { going: null, why };
    const rest = await choose(
      files.filter((file) => !refused.includes(file)),
      signal,
    );
    return { ...rest, why };
  };

  const sendDraft = async (draft: DraftContext, onSend: OnSend, signal: AbortSignal, partly: boolean) => {
    const place = guard.capture();
    if (!(await drafts.arrivals.allThere(draft)) || !guard.sameOwner(place)) return;
    guard.edited();
    const token = guard.capture();
    const content = desk.snapshot();
    // Before a file leaves, and before anybody pays for one.
    const { going, why } = await choose(content.attachments, signal);
    if (!guard.current(token)) return;
    const staying = content.attachments.filter((file) => going?.includes(file) !== true);
    const isWorthIt = going !== null && (going.length > 0 || /\S/.test(content.text));
    if (why !== undefined && !(partly && isWorthIt)) {
      desk.props().report(why, isWorthIt ? staying : []);
      return;
    }
    const attachments = await Promise.all((going ?? []).map((attachment) => stage(attachment, draft, signal)));
    if (!guard.current(token)) return;
    await desk.flush();
    if (!guard.current(token)) return;
    const handOver = async () => {
      const handoff = await drafts.prepareDraftHandoff(draft.ownerKey, draft.key, { ...content, attachments }, staying);
      if (!guard.sameOwner(token)) return;
      if (!guard.current(token)) {
        await desk.save();
        return;
      }
      store.setState({ sending: 'waiting' });
      await onSend(content.text.trim(), attachments, handoff);
      if (guard.current(token)) desk.clear(staying);
    };
    await drafts.settling(draft.key, handOver());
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

  /** One send at a time. Its failures are told to the user; the content stays. `partly`: so do the files that cannot go now. */
  return async function send(onSend: OnSend, partly = false): Promise<void> {
    const { context } = desk.props();
    const { scope, sending } = store.getState();
    if (sending !== 'no') return;
    const controller = new AbortController();
    try {
      if (context === null) await sendPlain(onSend);
      else {
        store.setState({ sending: 'preparing' });
        await sendDraft(context, onSend, controller.signal, partly);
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
