// One text for one value, so that what is signed here reads the same there. Whatever is too large is refused before it is written.
import { parseJson } from '../../../lib/json';
import { FriendProtocolError, hold, integer, utf8Length } from './rules';

const MAX_WIRE_BYTES = 65_536;

interface CanonicalOptions {
  readonly maxNodes?: number;
  readonly maxArrayLength?: number;
}

const DEEPEST = 12;
const MOST_KEYS = 64;
const forbidden = ['__proto__', 'prototype', 'constructor'];

export function canonicalJson(
  value: unknown,
  maxBytes = MAX_WIRE_BYTES,
  { maxNodes = 4096, maxArrayLength = 128 }: CanonicalOptions = {},
): string {
  let nodes = 0;
  const write = (part: unknown, depth: number): string => {
    hold(++nodes <= maxNodes && depth <= DEEPEST, 'payload_too_complex');
    if (part === null || typeof part === 'boolean') return String(part);
    if (typeof part === 'string') {
      hold(utf8Length(part) <= maxBytes, 'payload_too_large');
      return JSON.stringify(part);
    }
    if (typeof part === 'number') {
      integer(part, -Number.MAX_SAFE_INTEGER);
      return String(part);
    }
    if (Array.isArray(part)) {
      hold(part.length <= maxArrayLength, 'payload_too_complex');
      // Also the places that hold nothing.
      return `[${Array.from(part, (entry) => write(entry, depth + 1)).join(',')}]`;
    }
    hold(isPlain(part), 'invalid_json');
    const keys = Object.keys(part);
    hold(keys.length <= MOST_KEYS && !keys.some((key) => forbidden.includes(key)), 'invalid_json');
    // By hand: an object would put keys like "10" in front by itself.
    return `{${keys
      .sort()
      .map((key) => `${JSON.stringify(key)}:${write((part as Record<string, unknown>)[key], depth + 1)}`)
      .join(',')}}`;
  };
  const text = write(value, 0);
  hold(utf8Length(text) <= maxBytes, 'payload_too_large');
  return text;
}

function isPlain(value: unknown): value is object {
  if (typeof value !== 'object' || value === null) return false;
  const prototype: unknown = Object.getPrototypeOf(value);
  return prototype === Object.prototype || prototype === null;
}

/** Refuses a text that says the same as another one. */
export function parseCanonicalJson(text: unknown, maxBytes = MAX_WIRE_BYTES): unknown {
  hold(typeof text === 'string' && utf8Length(text) <= maxBytes, 'payload_too_large');
  const value = parseJson(text);
  if (value === undefined) throw new FriendProtocolError('invalid_json');
  hold(canonicalJson(value, maxBytes) === text, 'noncanonical_json');
  return value;
}
