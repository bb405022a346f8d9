import { utf8ByteLength } from '../../../../../../lib/utf8';

/** Quotes and commas, a number, the brackets of a record. */
const AROUND = 4;

/** About how long the JSON text of the values would be, with whatever they share written once. */
export function bytesOf(...values: readonly unknown[]): number {
  const seen = new Set<unknown>();
  const open: unknown[] = [...values];
  let bytes = 0;
  while (open.length > 0) {
    const value = open.pop();
    bytes += AROUND;
    if (typeof value === 'string') bytes += utf8ByteLength(value);
    else if (typeof value === 'object' && value !== null && !seen.has(value)) {
      seen.add(value);
      const isList = Array.isArray(value) || value instanceof Set;
      const entries: Iterable<unknown> = isList
        ? value
        : 'entries' in value
          ? (value as ReadonlyMap<unknown, unknown>).entries()
          : Object.entries(value);
      if (isList) for (const entry of entries) open.push(entry);
      else for (const entry of entries as Iterable<readonly unknown[]>) open.push(...entry);
    }
  }
  return bytes;
}
