import { readdirSync } from 'node:fs';
import type { Benchmark } from './benchmark';

const own = new Set(['all.ts', 'benchmark.ts']);

/** Every benchmark by its name: one file of this folder each, which exports `benchmark`. */
export async function allBenchmarks(): Promise<ReadonlyMap<string, Benchmark>> {
  const names = readdirSync(new URL('.', import.meta.url))
    .filter((file) => file.endsWith('.ts') && !file.endsWith('.test.ts') && !own.has(file))
    .map((file) => file.slice(0, -3))
    .sort();
  const found = new Map<string, Benchmark>();
  for (const name of names)
    found.set(
      name,
      ((await import(/* @vite-ignore */ new URL(`./${name}.ts`, import.meta.url).href)) as { readonly benchmark: Benchmark }).benchmark,
    );
  return found;
}
