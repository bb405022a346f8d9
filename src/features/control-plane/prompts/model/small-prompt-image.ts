// Which attachments of a prompt are small enough to go with it on any road, the cloud included.
import { placeOf } from './file-place';
import type { ComposerAttachment, PromptAttachment } from './prompt-attachment';

export const SMALL_IMAGE_MAX_BYTES = 200_000;
/** Images of any size in one prompt. */
export const SMALL_IMAGE_MAX_PER_PROMPT = 4;

/** Also the first picture of a video. */
export const isSmallPicture = ({ kind, size }: Pick<ComposerAttachment, 'kind' | 'size'>): boolean =>
  kind !== 'file' && size <= SMALL_IMAGE_MAX_BYTES;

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
    return placeOf(attachment) === 'cloud' ? { name: 'image', mime: 'image/jpeg', kind: 'image', size: SMALL_IMAGE_MAX_BYTES } : null;
  const [, mime, payload = '', padding = ''] = DATA_URL.exec(attachment.url) ?? [];
  const size = (payload.length / 4) * 3 - padding.length;
  const isSmall = mime === attachment.mime && payload.length % 4 === 0 && size > 0 && size <= SMALL_IMAGE_MAX_BYTES;
  return isSmall ? { name: 'image', mime, kind: 'image', size } : null;
}
