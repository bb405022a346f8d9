import { expect, it } from 'vitest';
import { changedKeys, removeEntry, setEntry } from './growing-map';
import { createSeededRandom } from './random';

const byNumber = (a: number, b: number) => a - b;

it('reads like a copied map through any changes, and leaves older versions as they were', () => {
  const random = createSeededRandom(7);
  let map: ReadonlyMap<number, number> = new Map([[1, 1]]);
  let plain = new Map([[1, 1]]);
  const versions: { map: typeof map; plain: typeof plain }[] = [];
  for (let step = 0; step < 600; step++) {
    versions.push({ map, plain });
    plain = new Map(plain);
    const key = Math.floor(random() * 30);
    if (random() < 0.1) {
      plain.delete(key);
      map = removeEntry(map, key);
    } else {
      plain.set(key, step);
      map = setEntry(map, key, step);
    }
    const earlier = versions[Math.floor(random() * versions.length)];
    for (const held of [{ map, plain }, earlier ?? { map, plain }]) {
      expect([...held.map]).toEqual([...held.plain]);
      expect([held.map.size, held.map.get(key), held.map.has(key)]).toEqual([held.plain.size, held.plain.get(key), held.plain.has(key)]);
      const differing = [...new Set([...held.plain.keys(), ...plain.keys()])].filter((id) => held.plain.get(id) !== plain.get(id));
      expect([...(changedKeys(held.map, map) ?? differing)].sort(byNumber)).toEqual(differing.sort(byNumber));
    }
  }
});

it('keeps the very same map when nothing changes, and shares a large one between versions', () => {
  const map = new Map(Array.from({ length: 100 }, (_, at) => [at, at]));
  expect(setEntry(map, 5, 5)).toBe(map);
  expect(removeEntry(map, 500)).toBe(map);
  let next = setEntry(map, 5, -1);
  for (let value = 0; value < 50; value++) next = setEntry(next, 5, value);
  expect(changedKeys(map, next)).toEqual([5]);
  expect(changedKeys(map, new Map(map))).toBeUndefined();
});
