// Maps that nobody changes: a newer one follows, and whoever still holds the older one sees what it saw before.
//
// An answer that streams in changes the same entry hundreds of times. So the newer map keeps its few latest entries beside
// the large map that it shares with its forerunners: such a change costs the same in a large map as in a small one, and two
// versions can say what differs between them without being compared.

/** A copy of the latest entries is made at every change; above this number they are folded into a map of their own. */
const LATEST = 8;

class GrowingMap<Key, Value> implements ReadonlyMap<Key, Value> {
  readonly shared: ReadonlyMap<Key, Value>;
  readonly latest: ReadonlyMap<Key, Value>;
  readonly size: number;

  constructor(shared: ReadonlyMap<Key, Value>, latest: ReadonlyMap<Key, Value>) {
    this.shared = shared;
    this.latest = latest;
    let { size } = shared;
    for (const key of latest.keys()) if (!shared.has(key)) size++;
    this.size = size;
  }

  get(key: Key): Value | undefined {
    return this.latest.has(key) ? this.latest.get(key) : this.shared.get(key);
  }

  has(key: Key): boolean {
    return this.latest.has(key) || this.shared.has(key);
  }

  *entries(): Generator<[Key, Value], undefined> {
    for (const [key, value] of this.shared) yield [key, this.latest.has(key) ? (this.latest.get(key) as Value) : value];
    for (const entry of this.latest) if (!this.shared.has(entry[0])) yield entry;
  }

  *keys(): Generator<Key, undefined> {
    for (const [key] of this.entries()) yield key;
  }

  *values(): Generator<Value, undefined> {
    for (const [, value] of this.entries()) yield value;
  }

  [Symbol.iterator](): Generator<[Key, Value], undefined> {
    return this.entries();
  }

  forEach(run: (value: Value, key: Key, map: ReadonlyMap<Key, Value>) => void): void {
    for (const [key, value] of this.entries()) run(value, key, this);
  }
}

const sharedOf = <Key, Value>(map: ReadonlyMap<Key, Value>) => (map instanceof GrowingMap ? (map.shared as ReadonlyMap<Key, Value>) : map);
const latestOf = <Key, Value>(map: ReadonlyMap<Key, Value>) =>
  map instanceof GrowingMap ? (map.latest as ReadonlyMap<Key, Value>) : new Map<Key, Value>();

/** The map with one entry set, in the place that the key has or at the end. The very same map when it holds that value. */
export function setEntry<Key, Value>(map: ReadonlyMap<Key, Value>, key: Key, value: Value): ReadonlyMap<Key, Value> {
  if (map.get(key) === value && map.has(key)) return map;
  const latest = latestOf(map);
  if (latest.size >= LATEST && !latest.has(key)) return new Map(map).set(key, value);
  return new GrowingMap(sharedOf(map), new Map(latest).set(key, value));
}

/** The very same map when there is nothing to remove. */
export function removeEntry<Key, Value>(map: ReadonlyMap<Key, Value>, key: Key): ReadonlyMap<Key, Value> {
  if (!map.has(key)) return map;
  const copy = new Map(map);
  copy.delete(key);
  return copy;
}

/** The keys whose values differ between two versions; undefined when only comparing every entry could tell. */
export function changedKeys<Key, Value>(before: ReadonlyMap<Key, Value>, after: ReadonlyMap<Key, Value>): readonly Key[] | undefined {
  if (sharedOf(before) !== sharedOf(after)) return undefined;
  const keys = new Set([...latestOf(before).keys(), ...latestOf(after).keys()]);
  return [...keys].filter((key) => before.get(key) !== after.get(key) || before.has(key) !== after.has(key));
}
