// The last look at a prompt before it goes on its way: it is sent only where and for what it was written.
import { tellUser } from '../../../../lib/coded-error';
import type { DraftHandoff } from '../../../features/control-plane/prompts/model/draft-handoff';
import { isDraftSelection, isSameChoice, type DraftSelection } from '../../../features/control-plane/prompts/model/draft-selection';
import { toPromptAttachment, type ComposerAttachment } from '../../../features/control-plane/prompts/model/prompt-attachment';
import { sessionDraft } from '../../../features/control-plane/prompts/model/session-draft';
import type { RuntimeState } from '../../../features/control-plane/runtime/published-state';
import { directoryOf } from '../../../features/control-plane/sessions/model/state/conversation';
import type { DraftContext } from '../../composer/composer-editor';
import { conversationTexts as texts } from '../texts';

type State = Pick<RuntimeState, 'accountUser' | 'runtimeConfig' | 'conversations' | 'sendPrompt'>;

interface Written {
  readonly text: string;
  readonly attachments: readonly ComposerAttachment[];
  readonly handoff: DraftHandoff | undefined;
}

interface Place {
  readonly sessionId: string;
  /** The draft and the model as the page shows them. */
  readonly context: DraftContext | null;
  readonly selection: DraftSelection;
  readonly isFocused: boolean;
}

const isSameDraft = (a: DraftContext | null, b: DraftContext | null) => a !== null && a.ownerKey === b?.ownerKey && a.key === b.key;

/** Settles as soon as the prompt is safe on the phone; how it fares from there is told by its row. */
export async function sendInSession(state: State, { text, attachments, handoff }: Written, place: Place): Promise<void> {
  const { sessionId, context, selection, isFocused } = place;
  const isHere =
    isFocused && isSameDraft(sessionDraft(state, sessionId), context) && (handoff === undefined || isSameDraft(handoff, context));
  if (!isHere) throw tellUser(texts.scopeChanged);
  const written = handoff?.draftSelection ?? selection;
  if (!isDraftSelection(written)) throw tellUser(texts.modelUnclear);
  if (handoff !== undefined && !isSameChoice(written, selection)) throw tellUser(texts.selectionChanged);
  await new Promise<void>((resolve, reject) => {
    const directory = directoryOf(state, sessionId);
    const options = { directory, draftHandoff: handoff, onDurable: resolve };
    state.sendPrompt(sessionId, text, attachments.map(toPromptAttachment), options).then((told) => {
      reject(tellUser(told ?? texts.notSaved));
    }, reject);
  });
}
