import { deviceCopy } from '../../features/control-plane/core/copy/copy';
import { failureText } from '../../features/control-plane/core/failure-text';
import { SMALL_IMAGE_MAX_PER_PROMPT } from '../../features/control-plane/prompts/model/small-prompt-image';
import { composerTexts as texts } from './texts';

/** What a failure says for itself; nothing when it has no words for the user. */
export const reasonOf = (error: unknown): string => failureText(error, '');

const copy = () => deviceCopy().attachments;

export const imageLimitText = (): string => copy().imageLimit(SMALL_IMAGE_MAX_PER_PROMPT);

/** Why an attachment is not in the draft, or still in it. */
export const attachmentErrorText = (error: unknown, fallback = copy().draftNotSaved): string =>
  failureText(error, fallback, {
    draft_image_limit: imageLimitText(),
    draft_attachment_quota: texts.phoneFull,
    storage_quota: texts.phoneFull,
    draft_attachment_missing_or_changed: copy().sourceChanged,
    draft_attachment_owner: copy().accountChangedDraftSaved,
  });
