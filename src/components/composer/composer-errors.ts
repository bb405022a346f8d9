import { deviceCopy } from '../../features/control-plane/core/copy/copy';
import { SMALL_IMAGE_MAX_PER_PROMPT } from '../../features/control-plane/prompts/drafts/model/draft-change';

/** What a failure says for itself; nothing when it is no error. */
export const reasonOf = (error: unknown): string => (error instanceof Error ? error.message : '');

const copy = () => deviceCopy().attachments;

export const imageLimitText = (): string => copy().imageLimit(SMALL_IMAGE_MAX_PER_PROMPT);

/** Why an attachment is not in the draft, or still in it. */
export const attachmentErrorText = (error: unknown): string =>
  error instanceof Error && 'code' in error && error.code === 'draft_image_limit'
    ? imageLimitText()
    : reasonOf(error) || copy().draftNotSaved;
