// What a parsed JSON text can be, the few questions that every decoder asks of it, and records whose fields may be missing.

/** A JSON object whose fields nobody has checked yet. */
export type JsonRecord = Readonly<Record<string, unknown>>;

/** The fields of `T` before they were checked: the names are known, the values are not. */
export type Unchecked<T> = { readonly [Field in keyof T]?: unknown };

/** Options of a call: a field that is absent and one that is undefined mean the same. */
export type Optional<T> = { readonly [Field in keyof T]?: T[Field] | undefined };

/** A record that is still being put together. */
export type Writable<T> = { -readonly [Field in keyof T]: T[Field] };

export const isText = (value: unknown): value is string => typeof value === 'string';
/** A text that is not empty: an id, a name. */
export const isName = (value: unknown): value is string => typeof value === 'string' && value !== '';
export const isNumber = (value: unknown): value is number => typeof value === 'number' && Number.isFinite(value);
/** A time in milliseconds that a date can say; a number beyond that is none. */
export const isTime = (value: unknown): value is number => isNumber(value) && Math.abs(value) <= 8.64e15;
export const isFlag = (value: unknown): value is boolean => typeof value === 'boolean';

export const isTextUpTo =
  (length: number) =>
  (value: unknown): value is string =>
    typeof value === 'string' && value.length <= length;

export const isNameUpTo =
  (length: number) =>
  (value: unknown): value is string =>
    isName(value) && value.length <= length;

export const isWholeUpTo =
  (most: number) =>
  (value: unknown): value is number =>
    isWhole(value) && value <= most;

/** The same check for a field that may be missing. */
export const orMissing = (holds: (value: unknown) => boolean) => (value: unknown) => value === undefined || holds(value);

export function isRecord(value: unknown): value is JsonRecord {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}

/** Undefined for what is no JSON text, or no text at all. */
export function parseJson(text: string | null | undefined): unknown {
  try {
    return JSON.parse(text ?? '');
  } catch {
    return undefined;
  }
}

/** Whether a record has no other fields than these. */
export const hasOnly = (record: object, names: readonly string[]): boolean => Object.keys(record).every((name) => names.includes(name));

/** The value's fields; none when it is no object. */
export function fieldsOf(value: unknown): JsonRecord {
  return isRecord(value) ? value : {};
}

/** The list's entries; none when it is no list. */
export function listOf(value: unknown): readonly unknown[] {
  return Array.isArray(value) ? value : [];
}

export function textOr<Fallback>(value: unknown, fallback: Fallback): string | Fallback {
  return typeof value === 'string' ? value : fallback;
}

export function numberOr<Fallback>(value: unknown, fallback: Fallback): number | Fallback {
  return isNumber(value) ? value : fallback;
}

/** The same for an id or a name, which is not empty. */
export const nameOr = <Fallback>(value: unknown, fallback: Fallback): string | Fallback => (isName(value) ? value : fallback);

/** The text without the space around it; "" for what is no text. */
export const trimmedOf = (value: unknown): string => textOr(value, '').trim();

/** A name that others gave: some services count, others write texts. "" for what is neither. */
export const idOf = (value: unknown): string => (isNumber(value) ? String(value) : trimmedOf(value));

/** A count, an offset or a version: a whole number that is exact and not negative. */
export function isWhole(value: unknown): value is number {
  return Number.isSafeInteger(value) && (value as number) >= 0;
}

/** The entries that have a value, for `{ ...present({ title }) }`: an option that was not given leaves no field behind. */
export function present<T extends object>(entries: T): { [Field in keyof T]?: Exclude<T[Field], undefined> } {
  const given: { [Field in keyof T]?: Exclude<T[Field], undefined> } = {};
  for (const name in entries) if (entries[name] !== undefined) given[name] = entries[name] as Exclude<T[typeof name], undefined>;
  return given;
}
