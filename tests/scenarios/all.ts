import { readdirSync } from 'node:fs';
import type { Scenario } from './scenario';

const own = new Set(['all.ts', 'scenario.ts']);

/** Every scenario by its name: one file of this folder each, which exports `scenario`. */
export async function allScenarios(): Promise<ReadonlyMap<string, Scenario>> {
  const names = readdirSync(new URL('.', import.meta.url))
    .filter((file) => file.endsWith('.ts') && !file.endsWith('.test.ts') && !own.has(file))
    .map((file) => file.slice(0, -3))
    .sort();
  const found = new Map<string, Scenario>();
  for (const name of names)
    found.set(
      name,
      ((await import(/* @vite-ignore */ new URL(`./${name}.ts`, import.meta.url).href)) as { readonly scenario: Scenario }).scenario,
    );
  return found;
}
