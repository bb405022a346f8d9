import { isRecord } from '../../../lib/json';

/** Whether two JSON values say the same; the order of fields does not matter. */
export function sameFact(a: unknown, b: unknown): boolean {
  if (a === b) return true;
  if (Array.isArray(a)) return Array.isArray(b) && a.length === b.length && a.every((entry, index) => sameFact(entry, b[index]));
  if (!isRecord(a) || !isRecord(b)) return false;
  let more = 0;
  for (const name in a) {
    const value = a[name];
    // What an object inherits is never equal to a JSON value of the simple kinds, so most fields need no further question.
    if ((value !== b[name] || value === undefined) && !(Object.hasOwn(b, name) && sameFact(value, b[name]))) return false;
    more++;
  }
  for (const _ in b) more--;
  return more === 0;
}
