// When a stored attachment of the composer may be trusted, and when two of them are the same one.
import { isFlag, isNameUpTo, isRecord, isText, isWhole, orMissing } from '../../../../../lib/json';
import type { Unchecked } from '../../../../../lib/json';
import { isSha256 } from '../../../../../lib/sha256';
import { placeNamed } from './file-place';
import type { AttachmentLease, ComposerAttachment } from './prompt-attachment';

const isFlagOrMissing = orMissing(isFlag);

/** Whether an attachment is well formed and belongs to the owner. It needs at least one place that its bytes can come from. */
export function isComposerAttachment(value: unknown, ownerKey: string): value is ComposerAttachment {
  if (!isRecord(value)) return false;
  const attachment: Unchecked<ComposerAttachment> = value;
  const { stagingId, name, mime, size, kind, inlineDataUrl, needsRestage, submitted } = attachment;
  const { selectionId, shareImportId, relayReservationId, assetId, localRef } = attachment;
  return (
    isText(stagingId) &&
    isText(name) &&
    isText(mime) &&
    isWhole(size) &&
    (kind === 'image' || kind === 'file' || kind === 'video') &&
    (inlineDataUrl === undefined || isText(inlineDataUrl)) &&
    isFlagOrMissing(needsRestage) &&
    isFlagOrMissing(submitted) &&
    orMissing(isNameUpTo(128))(selectionId) &&
    orMissing(isNameUpTo(512))(shareImportId) &&
    (relayReservationId === undefined ||
      (localRef !== undefined && isText(relayReservationId) && /^medium_[a-z0-9]{1,8}$/.test(relayReservationId))) &&
    (assetId === undefined || isSha256(assetId)) &&
    (localRef === undefined || isAttachmentLease(localRef, ownerKey, size)) &&
    (stagingId !== '' || Boolean(inlineDataUrl) || localRef !== undefined)
  );
}

/** Names an attachment for as long as it is in a draft. An empty name is nobody's. */
export function composerAttachmentKey({ localRef, selectionId, stagingId, name }: ComposerAttachment): string {
  return localRef?.leaseId ?? selectionId ?? (placeNamed(stagingId) === 'cloud' ? `${stagingId}\0${name}` : stagingId);
}

function isAttachmentLease(value: unknown, ownerKey: string, size: number): value is AttachmentLease {
  if (!isRecord(value)) return false;
  const lease: Unchecked<AttachmentLease> = value;
  return (
    lease.schema === 1 &&
    lease.ownerKey === ownerKey &&
    isText(lease.leaseId) &&
    isText(lease.uri) &&
    lease.size === size &&
    isSha256(lease.sha256)
  );
}
