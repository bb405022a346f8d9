import { isRecord } from './json';

/** No engine can call itself as deep as a value may be nested: what lies deeper is compared afterwards. */
const DEEPEST = 100;

type Pair = readonly [a: unknown, b: unknown];

/** Whether two JSON values say the same; the order of fields does not matter. */
export function sameFact(a: unknown, b: unknown): boolean {
  if (a === b) return true;
  const deeper: Pair[] = [];
  for (let pair: Pair | undefined = [a, b]; pair !== undefined; pair = deeper.pop()) if (!isSame(pair[0], pair[1], 0, deeper)) return false;
  return true;
}

function isSame(a: unknown, b: unknown, depth: number, deeper: Pair[]): boolean {
  if (a === b) return true;
  if (depth > DEEPEST) return deeper.push([a, b]) > 0;
  if (Array.isArray(a))
    return Array.isArray(b) && a.length === b.length && a.every((entry, index) => isSame(entry, b[index], depth + 1, deeper));
  if (!isRecord(a) || !isRecord(b)) return false;
  let more = 0;
  for (const name in a) {
    const value = a[name];
    // What an object inherits is never equal to a JSON value of the simple kinds, so most fields need no further question.
    if ((value !== b[name] || value === undefined) && !(Object.hasOwn(b, name) && isSame(value, b[name], depth + 1, deeper))) return false;
    more++;
  }
  for (const _ in b) more--;
  return more === 0;
}
