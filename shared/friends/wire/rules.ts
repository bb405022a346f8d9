// The checks that all records between the computers of friends are made of. The first broken rule counts, and nothing is repaired.
import { isRecord, isText, type JsonRecord } from '../../../lib/json';
import { utf8ByteLength } from '../../../lib/utf8';

export class FriendProtocolError extends Error {
  readonly code: string;

  constructor(code: string) {
    super(code);
    this.name = 'FriendProtocolError';
    this.code = code;
  }
}

/** Fails with `code` unless the rule is kept. */
export function hold(isKept: boolean, code: string): asserts isKept {
  if (!isKept) throw new FriendProtocolError(code);
}

/** In bytes; fails for a text that has none, since half a sign cannot be written. */
export function utf8Length(text: string): number {
  hold(!/[\ud800-\udfff]/u.test(text), 'invalid_unicode');
  return utf8ByteLength(text);
}

/** An object with these fields and no others. */
export function exactObject(value: unknown, fields: readonly string[]): JsonRecord {
  hold(isRecord(value), 'invalid_envelope');
  const keys = Object.keys(value);
  hold(keys.length === fields.length && fields.every((field) => Object.hasOwn(value, field)), 'unknown_or_missing_field');
  return value;
}

export function opaqueId(value: unknown): asserts value is string {
  hold(isText(value) && /^[A-Za-z\d][\w-]{0,127}$/.test(value), 'invalid_identifier');
}

export function nullableId(value: unknown): void {
  if (value !== null) opaqueId(value);
}

export function integer(value: unknown, min: number, max = Number.MAX_SAFE_INTEGER): asserts value is number {
  hold(Number.isSafeInteger(value) && !Object.is(value, -0) && (value as number) >= min && (value as number) <= max, 'invalid_number');
}

function realmId(value: unknown): void {
  hold(isText(value) && /^[a-z\d][a-z\d-]{0,63}$/.test(value), 'invalid_realm');
}

export function sha256(value: unknown): void {
  hold(isText(value) && /^[\da-f]{64}$/.test(value), 'invalid_key_id');
}

const ALPHABET = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789-_';

/** From `min` to `max` bytes as text; bits of the last letter that carry nothing are zero. */
export function base64url(text: unknown, min: number, max = min): void {
  hold(isText(text) && /^[\w-]+$/.test(text) && text.length % 4 !== 1, 'invalid_encoding');
  const bytes = Math.floor((text.length * 6) / 8);
  const idle = [1, 1, 16, 4][text.length % 4] ?? 1;
  hold(bytes >= min && bytes <= max && ALPHABET.indexOf(text.slice(-1)) % idle === 0, 'invalid_encoding');
}

const device = ['realm', 'accountId', 'deviceId', 'keyId'] as const;
type DeviceRef = Readonly<Record<(typeof device)[number], string>>;

export function validateDeviceRef(value: unknown): asserts value is DeviceRef {
  const { realm, accountId, deviceId, keyId } = exactObject(value, device);
  realmId(realm);
  opaqueId(accountId);
  opaqueId(deviceId);
  sha256(keyId);
}

export const sameDevice = (a: DeviceRef, b: DeviceRef): boolean => device.every((field) => a[field] === b[field]);

/** Whether a list holds nothing twice and nothing but these. */
export const isChoice = (value: unknown, of: readonly string[]): value is readonly string[] =>
  Array.isArray(value) && new Set(value).size === value.length && value.every((entry) => of.includes(entry as string));
