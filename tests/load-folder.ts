import { readdirSync } from 'node:fs';

/** What the files of a folder export under one name, by the name of each file. Those without such an export are helpers. */
export async function loadFolder<Value>(folder: URL, exported: string): Promise<ReadonlyMap<string, Value>> {
  const found = new Map<string, Value>();
  const files = readdirSync(folder).filter((file) => file.endsWith('.ts') && !file.endsWith('.test.ts'));
  for (const file of files.sort()) {
    const module = (await import(/* @vite-ignore */ new URL(file, folder).href)) as Readonly<Record<string, Value>>;
    const value = module[exported];
    if (value !== undefined) found.set(file.slice(0, -3), value);
  }
  return found;
}
