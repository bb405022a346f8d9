// A composer on a phone, with the user's pickers in the test's hand.
import type { AskToPay } from '../src/components/composer/ask-to-pay';
import { createBringing } from '../src/components/composer/bring-files';
import { createAttaching } from '../src/components/composer/composer-attachments';
import { createComposerEditor } from '../src/components/composer/composer-editor';
import { createPicking } from '../src/components/composer/pick-files';
import { createSender } from '../src/components/composer/send-draft';
import { sendInSession } from '../src/components/conversation/session/send-in-session';
import { sessionDraft } from '../src/features/control-plane/prompts/model/session-draft';
import { createMemoryPickers } from '../src/platform/pickers/memory';
import type { WholePhone } from './whole-phone';

/**
 * Wires editor, attachments, picking and sending around the phone's one drafts object, so that
 * what a picker brings is what the sender sends. On return the editor already stands in the draft
 * of the session, focused.
 */
export function openComposer({ deps, files, state }: WholePhone, sessionId: string, jpegBytes?: number) {
  const { drafts, platform } = deps;
  const editor = createComposerEditor(drafts);
  const attaching = createAttaching(editor, drafts);
  // Without jpegBytes the option is left out altogether, rather than passed as undefined.
  const { pickers, taken } = createMemoryPickers(files, jpegBytes === undefined ? {} : { jpegBytes });
  const told: string[] = [];
  /** What the user was asked to pay for, and what comes of it. */
  const quotes: string[] = [];
  // Read again at each question, so a test can set agrees to false midway and have the next
  // payment declined.
  const user = { agrees: true, poolOpened: 0 };
  const agree: AskToPay = (kind, { lines }) => {
    // Noted before the answer, so a declined quote is listed too. Only the third line of the quote
    // is kept, after its kind.
    quotes.push(`${kind}: ${lines[2]}`);
    return Promise.resolve(user.agrees);
  };
  const bringing = createBringing(state, agree, drafts);
  // Worked out once, when the composer opens; the editor, isPlacing and send all go by this same
  // draft.
  const context = sessionDraft(state(), sessionId);
  const selection = { model: null };
  // The editor and the later send share one selection object, and whatever the editor reports to
  // the user collects in told.
  editor.place({ context, focused: true, draftSelection: selection, report: (text) => told.push(text) });
  const picking = createPicking(editor, attaching, {
    pickers,
    drafts,
    actions: state,
    ...bringing,
    agree,
    openPool() {
      user.poolOpened++;
    },
    now: platform.clock.wall,
    random: platform.random,
  });
  const send = createSender(editor, drafts, bringing);
  return {
    editor,
    attaching,
    picking,
    taken,
    told,
    quotes,
    user,
    // A function and not a value, so each call reads the progress as it stands then.
    isPaid: () => bringing.progress.getState().isPaid,
    // With no draft context nothing can be on its way, so the answer is false.
    isPlacing: () => context !== null && drafts.arrivals.isExpected(context, 'files'),
    /** As the page of the session does it. */
    send: (partly = false) =>
      send(
        (text, attachments, handoff) =>
          sendInSession(state(), { text, attachments, handoff }, { sessionId, context, selection, isFocused: true }),
        partly,
      ),
    // An attachment whose stagingId is still '' shows its mark: a.txt reads "a.txt 待上传" until it
    // has an id, and "a.txt" after.
    inBox: () => editor.store.getState().attachments.map(({ name, stagingId }) => (stagingId === '' ? `${name} 待上传` : name)),
  };
}
