// Which attachments of a prompt are small enough to go with it on any road, the cloud included.
import { isText } from '../../../../../lib/json';
import type { PromptAttachment } from './prompt-attachment';

export const SMALL_IMAGE_MAX_BYTES = 200_000;
/** Images of any size in one prompt. */
export const SMALL_IMAGE_MAX_PER_PROMPT = 4;

/** How the computer calls a file that has come to it, until a prompt takes it. */
export const isStagingRef = (value: unknown): value is string => isText(value) && /^staging:[\da-f]{24}$/.test(value);

/** A small image that was staged through the cloud. */
export const S5_STAGING_REF = /^s5:[\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12}$/;
/** A file of medium size that was staged through the relay. */
export const MEDIUM_RELAY_STAGING_REF = /^relay:staging:[\da-f]{24}$/;

const DATA_URL = /^data:(image\/[a-z\d.+-]+);base64,([a-z\d+/]+(={0,2}))$/i;

interface SmallImageFact {
  readonly name: 'image';
  readonly mime: string;
  readonly kind: 'image';
  readonly size: number;
}

/** What is known of a small image; null for every other attachment. */
export function smallPromptImageFact(attachment: PromptAttachment): SmallImageFact | null {
  if ('stagingRef' in attachment)
    return S5_STAGING_REF.test(attachment.stagingRef)
      ? { name: 'image', mime: 'image/jpeg', kind: 'image', size: SMALL_IMAGE_MAX_BYTES }
      : null;
  const [, mime, payload = '', padding = ''] = DATA_URL.exec(attachment.url) ?? [];
  const size = (payload.length / 4) * 3 - padding.length;
  const isSmall = mime === attachment.mime && payload.length % 4 === 0 && size > 0 && size <= SMALL_IMAGE_MAX_BYTES;
  return isSmall ? { name: 'image', mime, kind: 'image', size } : null;
}
