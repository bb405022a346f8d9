// Attachments that no road carries as they are.
import type { PromptAttachment } from './prompt-attachment';
import { isStagingRef, MEDIUM_RELAY_STAGING_REF, S5_STAGING_REF, smallPromptImageFact } from './small-prompt-image';

export const isInCloud = (attachment: PromptAttachment) => 'stagingRef' in attachment && S5_STAGING_REF.test(attachment.stagingRef);

const isKnownPlace = (attachment: PromptAttachment) =>
  !('stagingRef' in attachment) ||
  [S5_STAGING_REF, MEDIUM_RELAY_STAGING_REF].some((form) => form.test(attachment.stagingRef)) ||
  isStagingRef(attachment.stagingRef);

const CLOUD_FILE = '已存的云端附件不能经备用通道发送，请与电脑直连后重新选择附件（Wi-Fi 或蜂窝网络均可）';
/** What waits in the cloud travels with other small images only. */
export const MIXED_IMAGES = '请将封网小图与其他附件分开发送，草稿已保留';

/** Why they cannot go, for the user. */
export function refusedAttachments(attachments: readonly PromptAttachment[]): string | undefined {
  if (!attachments.every(isKnownPlace)) return CLOUD_FILE;
  const isMixed = attachments.some(isInCloud) && attachments.some((attachment) => smallPromptImageFact(attachment) === null);
  return isMixed ? MIXED_IMAGES : undefined;
}
