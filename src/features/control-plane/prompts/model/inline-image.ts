// A small picture that goes with the prompt itself.
import { tellUser } from '../../../../../lib/coded-error';
import { present } from '../../../../../lib/json';
import { encodeBase64 } from '../../../../../shared/mobile-net-core/base64';
import type { ComposerAttachment } from './prompt-attachment';
import { SMALL_IMAGE_MAX_BYTES } from './small-prompt-image';

interface SmallImage {
  /** Names the picture in its draft; a new one when the caller has none. */
  readonly id: string;
  readonly name: string;
  /** "image/jpeg" when empty. */
  readonly mime: string;
  readonly bytes: Uint8Array;
  readonly kind?: ComposerAttachment['kind'];
  readonly assetId?: string;
}

/** Its failures are texts for the user. */
export function inlineRelaySmallImage({ id, name, mime: given, bytes, kind = 'image', assetId }: SmallImage): ComposerAttachment {
  if (bytes.length > SMALL_IMAGE_MAX_BYTES) throw tellUser(`中继小图超过 ${SMALL_IMAGE_MAX_BYTES} B 上限`);
  if (id.trim() === '') throw tellUser('中继小图缺少本地身份');
  const mime = given || 'image/jpeg';
  const inlineDataUrl = `data:${mime};base64,${encodeBase64(bytes)}`;
  return { stagingId: `inline:${id.trim()}`, inlineDataUrl, name, mime, size: bytes.length, kind, ...present({ assetId }) };
}
