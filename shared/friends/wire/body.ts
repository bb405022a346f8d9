// What a sealed letter carries.
import { fieldsOf, isText } from '../../../lib/json';
import { canonicalJson } from './canonical-json';
import { MAX_BODY_BYTES } from './header';
import { exactObject, hold, integer, nullableId, opaqueId, sha256, utf8Length } from './rules';

/**
 * Held as unknown so that includes takes a phase that has not been checked yet.
 */
const RECEIPT_PHASES: readonly unknown[] = [
  'planned',
  'progress',
  'completed',
  'partial',
  'failed',
  'rejected',
  'needs_owner',
  'waiting_attachments',
  'revoked',
  'expired',
];
const withReceipt: readonly unknown[] = ['task.receipt', 'task.result', 'task.event'];

const MOST_ATTACHMENTS = 16;
const LARGEST_ATTACHMENT = 1_073_741_824;
const mimePart = '[\\w!#$&^.+-]+';
/**
 * Two parts around one slash, without parameters: "text/plain" passes, "text/plain; charset=utf-8"
 * does not, as neither blank nor semicolon is allowed.
 */
const mimeType = new RegExp(`^${mimePart}/${mimePart}$`);

/** `header` has been found valid. */
export function validateBody(body: unknown, header: unknown): void {
  const fields = ['text', 'workspaceId', 'origin', 'replyRouteId', 'parentRequestId', 'attachments', 'receipt'];
  const { text, workspaceId, origin, replyRouteId, parentRequestId, attachments, receipt } = exactObject(body, fields);
  const { kind, sender } = fieldsOf(header);
  hold(isText(text) && text.trim() !== '', 'invalid_text');
  nullableId(workspaceId);
  opaqueId(replyRouteId);
  nullableId(parentRequestId);
  const from = exactObject(origin, ['deviceId', 'workspaceId', 'sessionId']);
  opaqueId(from['deviceId']);
  nullableId(from['workspaceId']);
  nullableId(from['sessionId']);
  // The device named inside the letter must be the one the header gives as sender.
  hold(from['deviceId'] === fieldsOf(sender)['deviceId'], 'origin_mismatch');
  hold(Array.isArray(attachments) && attachments.length <= MOST_ATTACHMENTS, 'invalid_attachments');
  // One set for the whole body, so an id can appear only once among its attachments.
  const seen = new Set<string>();
  for (const attachment of attachments as readonly unknown[]) validateAttachment(attachment, seen);
  // These three kinds need a receipt with a known phase. With all others the field must be null
  // itself; undefined is refused.
  if (withReceipt.includes(kind)) {
    const { phase, sequence } = exactObject(receipt, ['phase', 'sequence']);
    hold(RECEIPT_PHASES.includes(phase), 'invalid_receipt');
    integer(sequence, 1, 128);
  } else hold(receipt === null, 'unexpected_receipt');
  // Called for its refusals alone, the text is dropped: it limits the size, depth and shape of the
  // body as a whole.
  canonicalJson(body, MAX_BODY_BYTES);
}

/**
 * The name is measured in UTF-8 bytes: 85 Chinese characters of 3 bytes each just fit into 255.
 * Slashes, backslashes and control characters are refused.
 */
function validateAttachment(attachment: unknown, seen: Set<string>): void {
  const { id, name, size, sha256: digest, mime, required } = exactObject(attachment, ['id', 'name', 'size', 'sha256', 'mime', 'required']);
  opaqueId(id);
  sha256(digest);
  integer(size, 0, LARGEST_ATTACHMENT);
  // Must come before the id is added, or each attachment would be its own duplicate.
  hold(!seen.has(id), 'duplicate_attachment');
  seen.add(id);
  // oxlint-disable-next-line no-control-regex
  hold(isText(name) && name !== '' && utf8Length(name) <= 255 && !/[/\\\0-\x1f\x7f]/.test(name), 'invalid_attachment_name');
  hold(isText(mime) && mime.length <= 128 && mimeType.test(mime), 'invalid_mime');
  hold(typeof required === 'boolean', 'invalid_attachments');
}
