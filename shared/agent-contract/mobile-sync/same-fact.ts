import { isRecord } from '../../../lib/json';

/** Whether two JSON values say the same; the order of fields does not matter. */
export function sameFact(a: unknown, b: unknown): boolean {
  if (a === b) return true;
  if (Array.isArray(a)) return Array.isArray(b) && a.length === b.length && a.every((entry, index) => sameFact(entry, b[index]));
  if (!isRecord(a) || !isRecord(b)) return false;
  const names = Object.keys(a);
  return names.length === Object.keys(b).length && names.every((name) => Object.hasOwn(b, name) && sameFact(a[name], b[name]));
}
