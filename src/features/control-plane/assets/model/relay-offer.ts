import { fieldsOf, isNameUpTo, isText, isWhole } from '../../../../../lib/json';
import { isSha256 } from '../../../../../lib/sha256';
import { SMALL_IMAGE_MAX_BYTES } from '../../prompts/model/small-prompt-image';
import { MEDIUM_FILE_MAX_BYTES } from './admit-chat-attachment';

/** A file that the computer has for the phone. */
export interface RelayAttachmentOffer {
  readonly reservationId: string;
  readonly name: string;
  readonly mime: string;
  readonly size: number;
  readonly sha256: string;
}

export function readOffer(value: unknown): RelayAttachmentOffer | null {
  const { reservationId, name, mime, size, sha256 } = fieldsOf(value);
  if (!isText(reservationId) || !/^[\da-f-]{36}$/.test(reservationId) || !isNameUpTo(255)(name) || !isText(mime)) return null;
  if (!isWhole(size) || size <= SMALL_IMAGE_MAX_BYTES || size > MEDIUM_FILE_MAX_BYTES || !isSha256(sha256)) return null;
  return { reservationId, name, mime, size, sha256 };
}
