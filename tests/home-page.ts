// The home page, and the page of a first message on its way, as far as they decide anything: for tests that have no screen.
import { createBringing } from '../src/components/composer/bring-files';
import { createComposerEditor } from '../src/components/composer/composer-editor';
import { createSender } from '../src/components/composer/send-draft';
import { canSend, homeStateOf } from '../src/components/home/home-state';
import { firstMessageOf } from '../src/components/home/send-first';
import { PENDING_ID } from '../src/features/control-plane/prompts/model/pending-first-message';
import type { WholePhone } from './whole-phone';

export function openHome({ deps, host, state }: WholePhone) {
  const { drafts } = deps;
  const editor = createComposerEditor(drafts);
  const refuse = () => Promise.resolve(false);
  const send = createSender(editor, drafts, createBringing(state, refuse, drafts));
  const told: string[] = [];
  let isInFront = true;
  const look = () => homeStateOf(state());

  // Hands the editor the current draft and focus. It runs at the start, on changes of the store
  // and after each turn, so the editor follows the state without a screen.
  const draw = () => {
    const { draft, selection } = look();
    editor.place({
      context: draft,
      focused: isInFront,
      draftSelection: selection ?? undefined,
      report: (text) => {
        if (text !== '') told.push(text);
      },
    });
  };
  // Leaving the home page puts away a message that failed or went elsewhere. The check has to come
  // before `isInFront` changes, since it asks which page is being left.
  const turn = (toHome: boolean) => {
    const fate = look().message?.fate;
    if (isInFront && !toHome && (fate === 'failed' || fate === 'elsewhere')) void state().dismissFailedFirstMessage();
    isInFront = toHome;
    draw();
  };
  draw();
  host.store.subscribe(draw);

  return {
    editor,
    told,
    look,
    canSend: () => canSend(look()),
    isInFront: () => isInFront,
    back: () => {
      turn(true);
    },
    /** What the pages do by themselves as time passes. */
    follow(): void {
      const { pendingFirstMessage: pending } = state();
      if (pending?.status === 'ready') void state().consumePendingFirstMessage();
      // `pending` was read before the message was consumed, so a ready one still counts here, and
      // the way home waits for a later call.
      if (!isInFront && (pending === null || pending.status === 'error')) turn(true);
    },
    write(text: string): void {
      const { text: before, loading } = editor.store.getState();
      if (loading) return;
      // Adds a line instead of replacing: `a` and then `b` give `a\nb`, with the cursor at 3, the
      // end.
      const next = before === '' ? text : `${before}\n${text}`;
      editor.write(next, next.length);
    },
    async press(): Promise<void> {
      if (!isInFront || !canSend(look())) return;
      const { draft } = look();
      await send((text, attachments, handoff) => {
        // Started before the page turns, so that `turn` judges the new message and not an earlier
        // failed one. The page doesn't wait for the promise, which goes back to the sender.
        const safe = state().startPendingFirstMessage(firstMessageOf({ text, attachments, handoff }, look(), draft));
        turn(false);
        return safe;
      });
    },
    /** The button of the page or of its notice, if it has one. */
    async pressOffer(): Promise<void> {
      const { pendingFirstMessage: pending } = state();
      if (pending === null) return;
      const { status, clientRequestId: id, text, attachments, model, thinkingLevel, scope } = pending;
      // Turns home only if the withdrawal succeeds. If it doesn't, the last case is still tried,
      // with a fresh look at the message's fate.
      if (status === 'unconfirmed') await state().queryUnknownPrompt(PENDING_ID, id, () => undefined);
      else if (status === 'creating' && !isInFront && (await state().withdrawPendingFirstMessage(id))) turn(true);
      else if (look().message?.fate === 'kept')
        void state().startPendingFirstMessage({ text, attachments, model, thinkingLevel, directory: scope.directory });
    },
  };
}
