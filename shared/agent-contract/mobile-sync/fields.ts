// The field rules of mobile sync: each answers the checked value or refuses the whole reply.
//
// What needs no conversion is answered as it came, not copied: a page of 200 messages is checked in one pass.
import { isRecord, isWhole, type JsonRecord, type Unchecked } from '../../../lib/json';
import { MobileSyncContractError } from './contract-error';

const MAX_ENTRIES = 20_000;

export function refuse(): never {
  throw new MobileSyncContractError('mobile_sync_shape');
}

export function fields<T = JsonRecord>(value: unknown): Unchecked<T> {
  return isRecord(value) ? (value as Unchecked<T>) : refuse();
}

export function json(value: unknown): JsonRecord {
  return isRecord(value) ? value : refuse();
}

export function text(value: unknown, limit = 4096): string {
  return typeof value === 'string' && value.length > 0 && value.length <= limit ? value : refuse();
}

export function anyText(value: unknown): string {
  return typeof value === 'string' ? value : refuse();
}

export function textOrNull(value: unknown): string | null {
  return value === null ? null : text(value);
}

export function whole(value: unknown): number {
  return isWhole(value) ? value : refuse();
}

export function finite(value: unknown): number {
  return typeof value === 'number' && Number.isFinite(value) ? value : refuse();
}

export function flag(value: unknown): boolean {
  return typeof value === 'boolean' ? value : refuse();
}

export function oneOf<const Word extends string>(value: unknown, words: readonly Word[]): Word {
  return words.includes(value as Word) ? (value as Word) : refuse();
}

/** Absent means that the field is not there; null is a value like any other. */
export function optional<T>(value: unknown, rule: (value: unknown) => T): T | undefined {
  return value === undefined ? undefined : rule(value);
}

export function absent(...values: readonly unknown[]): void {
  if (values.some((value) => value !== undefined)) refuse();
}

export function list<T>(value: unknown, rule: (entry: unknown) => T, limit = MAX_ENTRIES): readonly T[] {
  return Array.isArray(value) && value.length <= limit ? value.map((entry) => rule(entry)) : refuse();
}

/** For lists that stay as they came. */
export function each(value: unknown, check: (entry: unknown) => void): void {
  if (!Array.isArray(value) || value.length > MAX_ENTRIES) refuse();
  for (const entry of value) check(entry);
}

export function distinct<T>(entries: readonly T[], idOf: (entry: T) => string): readonly T[] {
  return new Set(entries.map(idOf)).size === entries.length ? entries : refuse();
}

export function id(value: unknown): string {
  return text(value, 256);
}

/** A boot, a scope or the version of a resource: opaque, compared only. */
export function token(value: unknown): string {
  return text(value, 512);
}

export function ids(value: unknown): readonly string[] {
  return distinct(list(value, id), (entry) => entry);
}
