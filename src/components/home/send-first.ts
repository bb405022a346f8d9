// The last look at a first message before it goes on its way: it starts a session only where and with what it was written for.
import { tellUser } from '../../../lib/coded-error';
import { sameFact } from '../../../lib/same-fact';
import type { DraftHandoff } from '../../features/control-plane/prompts/model/draft-handoff';
import { isDraftSelection } from '../../features/control-plane/prompts/model/draft-selection';
import type { FirstMessage } from '../../features/control-plane/prompts/model/first-message';
import { toPromptAttachment, type ComposerAttachment } from '../../features/control-plane/prompts/model/prompt-attachment';
import type { DraftContext } from '../composer/composer-editor';
import type { HomeState } from './home-state';
import { homeTexts as texts } from './texts';

interface Written {
  readonly text: string;
  readonly attachments: readonly ComposerAttachment[];
  readonly handoff: DraftHandoff | undefined;
}

/** `now` is the store as it stands, `shown` the draft that the page has shown. Fails with a text for the user. */
export function firstMessageOf({ text: written, attachments, handoff }: Written, now: HomeState, shown: DraftContext | null): FirstMessage {
  const { draft, selection, workspace } = now;
  if (selection === null) throw tellUser(texts.modelUnsure);
  const isHere = draft !== null && sameFact(draft, shown);
  if (!isHere || (handoff !== undefined && (handoff.ownerKey !== draft.ownerKey || handoff.key !== draft.key)))
    throw tellUser(texts.workspaceChanged);
  if (handoff !== undefined && !(isDraftSelection(handoff.draftSelection) && sameFact(handoff.draftSelection, selection)))
    throw tellUser(texts.choiceChanged);

  const { model, thinkingLevel = null } = selection;
  return {
    text: written.trim(),
    attachments: attachments.map(toPromptAttachment),
    model,
    thinkingLevel,
    directory: workspace,
    ...(handoff && { draftHandoff: handoff }),
  };
}
