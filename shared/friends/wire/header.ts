// The sealed letter from computer to computer: what stands on its outside, and the sizes of what is inside.
import type { JsonRecord } from '../../../lib/json';
import { canonicalJson } from './canonical-json';
import { base64url, exactObject, hold, integer, opaqueId, validateDeviceRef } from './rules';

export const FRIENDS_VERSION = 1;
export const FRIENDS_SUITE = 'HPKE-P256-SHA256-AES256GCM+Ed25519-v1';
export const MAX_BODY_BYTES = 16_384;
export const MAX_MESSAGE_TTL_MS = 86_400_000;
const MAX_CLOCK_SKEW_MS = 30_000;
const FRIENDS_KINDS: readonly unknown[] = ['message.user', 'task.request', 'task.receipt', 'task.result', 'task.event'];

const headerFields = [
  'version',
  'suite',
  'messageId',
  'requestId',
  'kind',
  'sender',
  'target',
  'relationshipEpoch',
  'grantId',
  'grantRevision',
  'createdAt',
  'expiresAt',
] as const;

/** `now` on the clock of whoever reads it. */
function validateHeader(header: unknown, now: number): void {
  const { version, suite, messageId, requestId, kind, sender, target, ...rest } = exactObject(header, headerFields);
  hold(version === FRIENDS_VERSION && suite === FRIENDS_SUITE, 'unsupported_version');
  opaqueId(messageId);
  opaqueId(requestId);
  hold(FRIENDS_KINDS.includes(kind), 'invalid_message_kind');
  validateDeviceRef(sender);
  validateDeviceRef(target);
  hold(sender.realm === target.realm, 'realm_mismatch');
  const { relationshipEpoch, grantId, grantRevision, createdAt, expiresAt } = rest;
  integer(relationshipEpoch, 1);
  opaqueId(grantId);
  integer(grantRevision, 1);
  integer(createdAt, 0);
  integer(expiresAt, 0);
  integer(now, 0);
  hold(expiresAt > createdAt && expiresAt - createdAt <= MAX_MESSAGE_TTL_MS, 'invalid_lifetime');
  hold(createdAt <= now + MAX_CLOCK_SKEW_MS, 'message_from_future');
  hold(now < expiresAt, 'message_expired');
}

export const headerOf = (message: JsonRecord): JsonRecord => Object.fromEntries(headerFields.map((field) => [field, message[field]]));

const SEAL_BYTES = 16;

export function validateSealedMessage(message: unknown, now: number): void {
  const sealed = exactObject(message, [...headerFields, 'enc', 'ciphertext', 'signature']);
  validateHeader(headerOf(sealed), now);
  base64url(sealed['enc'], 65);
  base64url(sealed['signature'], 64);
  base64url(sealed['ciphertext'], SEAL_BYTES, MAX_BODY_BYTES + SEAL_BYTES);
  canonicalJson(sealed);
}
