// When a stored attachment of the composer may be trusted, and when two of them are the same one.
import { isRecord, isText, isWhole } from '../../../../../lib/json';
import type { Unchecked } from '../../../../../lib/json';
import type { AttachmentLease, ComposerAttachment } from './prompt-attachment';
import { S5_STAGING_REF } from './small-prompt-image';

const isDigest = (value: unknown) => isText(value) && /^[0-9a-f]{64}$/.test(value);
const isId = (value: unknown, limit: number) => isText(value) && value !== '' && value.length <= limit;
const isFlag = (value: unknown) => value === undefined || typeof value === 'boolean';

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
    isFlag(needsRestage) &&
    isFlag(submitted) &&
    (selectionId === undefined || isId(selectionId, 128)) &&
    (shareImportId === undefined || isId(shareImportId, 512)) &&
    (relayReservationId === undefined ||
      (localRef !== undefined && isText(relayReservationId) && /^medium_[a-z0-9]{1,8}$/.test(relayReservationId))) &&
    (assetId === undefined || isDigest(assetId)) &&
    (localRef === undefined || isAttachmentLease(localRef, ownerKey, size)) &&
    (stagingId !== '' || Boolean(inlineDataUrl) || localRef !== undefined)
  );
}

/** Names an attachment for as long as it is in a draft. An empty name is nobody's. */
export function composerAttachmentKey({ localRef, selectionId, stagingId, name }: ComposerAttachment): string {
  return localRef?.leaseId ?? selectionId ?? (S5_STAGING_REF.test(stagingId) ? `${stagingId}\0${name}` : stagingId);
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
    isDigest(lease.sha256)
  );
}
