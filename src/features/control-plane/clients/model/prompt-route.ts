// Which roads a prompt may take, by what is attached to it.
import { placeOf } from '../../prompts/model/file-place';
import type { PromptAttachment } from '../../prompts/model/prompt-attachment';
import { smallPromptImageFact } from '../../prompts/model/small-prompt-image';

interface PromptRoute {
  /** The images wait in the cloud, so the prompt goes there too. */
  readonly cloudOnly: boolean;
  readonly skipRtc: boolean;
  readonly directOnly: boolean;
  readonly directPathOnly: boolean;
}

/**
 * | attachments                       | roads                                                              |
 * |-----------------------------------|--------------------------------------------------------------------|
 * | none                              | every one                                                          |
 * | small images, one from the cloud  | the cloud's tunnel                                                 |
 * | small images, files that came by  | LAN, data channel; every one while there is no data channel        |
 * | relay or through the paid pool    |                                                                    |
 * | anything else                     | LAN, direct data channel                                           |
 */
export function promptRoute(attachments: readonly PromptAttachment[], forceRelay: boolean, hasDataChannel: boolean): PromptRoute {
  const isSmall = (attachment: PromptAttachment) => smallPromptImageFact(attachment) !== null;
  const allSmall = attachments.length > 0 && attachments.every(isSmall);
  const cloudOnly = allSmall && attachments.some((attachment) => placeOf(attachment) === 'cloud');
  const relayable = attachments.every((attachment) => isSmall(attachment) || placeOf(attachment) === 'relay');
  // Of what is on the computer already, only the name travels.
  const directOnly = attachments.length > 0 && !(relayable && (cloudOnly || forceRelay || !hasDataChannel));
  return { cloudOnly, skipRtc: cloudOnly || forceRelay, directOnly, directPathOnly: directOnly && !relayable };
}

/** Of a file that came through a relay or the paid pool, the engine knows the reference without "relay:". */
export function sentAttachment(attachment: PromptAttachment): PromptAttachment {
  if (!('stagingRef' in attachment) || placeOf(attachment) !== 'relay') return attachment;
  return { stagingRef: attachment.stagingRef.slice('relay:'.length) };
}
