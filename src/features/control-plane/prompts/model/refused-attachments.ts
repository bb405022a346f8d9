// Attachments that no road carries as they are.
import type { PromptAttachment } from './prompt-attachment';
import { isStagingRef, MEDIUM_RELAY_STAGING_REF, S5_STAGING_REF, smallPromptImageFact } from './small-prompt-image';

export const isInCloud = (attachment: PromptAttachment) => 'stagingRef' in attachment && S5_STAGING_REF.test(attachment.stagingRef);

const isKnownPlace = (attachment: PromptAttachment) =>
  !('stagingRef' in attachment) ||
  [S5_STAGING_REF, MEDIUM_RELAY_STAGING_REF].some((form) => form.test(attachment.stagingRef)) ||
  isStagingRef(attachment.stagingRef);

/** "mixedImages": what waits in the cloud travels with other small images only. */
export function refusedAttachments(attachments: readonly PromptAttachment[]): 'cloudFile' | 'mixedImages' | undefined {
  if (!attachments.every(isKnownPlace)) return 'cloudFile';
  const isMixed = attachments.some(isInCloud) && attachments.some((attachment) => smallPromptImageFact(attachment) === null);
  return isMixed ? 'mixedImages' : undefined;
}
