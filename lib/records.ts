// Plain records keyed by ids that come from outside: names such as "constructor" or "__proto__" are ids like any other.

/** The value under `key`, and never something that the record inherits. */
export function entryOf<Value>(record: Readonly<Record<string, Value>>, key: string): Value | undefined {
  return Object.hasOwn(record, key) ? record[key] : undefined;
}

/** A copy with the entry set; the very same record when it holds that value. */
export function withEntry<Value>(record: Readonly<Record<string, Value>>, key: string, value: Value): Readonly<Record<string, Value>> {
  return Object.hasOwn(record, key) && record[key] === value ? record : { ...record, [key]: value };
}

/** The same for many at once: one copy, however many there are. */
export function withEntries<Value>(
  record: Readonly<Record<string, Value>>,
  entries: ReadonlyMap<string, Value>,
): Readonly<Record<string, Value>> {
  const changed = [...entries].filter(([key, value]) => !Object.hasOwn(record, key) || record[key] !== value);
  return changed.length === 0 ? record : { ...record, ...Object.fromEntries(changed) };
}

/** The very same record when there is nothing to remove. */
export function withoutEntry<Value>(record: Readonly<Record<string, Value>>, key: string): Readonly<Record<string, Value>> {
  if (!Object.hasOwn(record, key)) return record;
  const copy = { ...record };
  delete copy[key];
  return copy;
}
