// How a file of a draft gets into its prompt on the road of the moment.
import { placeNamed } from '../../prompts/model/file-place';
import type { ComposerAttachment } from '../../prompts/model/prompt-attachment';
import { isSmallPicture, SMALL_IMAGE_MAX_BYTES } from '../../prompts/model/small-prompt-image';
import { admitChatAttachment, type Way } from './admit-chat-attachment';
import type { FileRefusal } from './way-words';

interface Now {
  readonly road: Parameters<typeof admitChatAttachment>[1]['road'];
  /** The relay carries less than usual. */
  readonly congested?: boolean;
}

/** "as it is": under the name that it has. Else it is brought there first, by way of … */
type Passage = { readonly way: Way | 'as it is' } | { readonly refused: FileRefusal };

export function passageOf(file: ComposerAttachment, now: Now): Passage {
  const { stagingId, kind, size, localRef, inlineDataUrl, needsRestage = false, relayReservationId } = file;
  const place = placeNamed(stagingId);
  const choice = admitChatAttachment({ size, isImage: kind !== 'file' }, { ...now, smallImageCount: 0 });
  const isDirect = 'way' in choice && choice.way === 'direct';
  const asItIs = { way: 'as it is' } as const;
  if (relayReservationId !== undefined) return { way: 'pool' };
  if (localRef !== undefined && isSmallPicture(file)) return place === (isDirect ? 'computer' : 'cloud') ? asItIs : choice;
  if (place === 'relay' || place === 'cloud' || inlineDataUrl) return asItIs;
  if (localRef === undefined || (place === 'computer' && !needsRestage))
    return isDirect ? asItIs : { refused: kind === 'file' ? 'channel' : 'apart' };
  const isTooMuch = 'way' in choice && choice.way === 'pool' && (kind !== 'file' || size > SMALL_IMAGE_MAX_BYTES);
  return isTooMuch ? { refused: 'channel' } : choice;
}
