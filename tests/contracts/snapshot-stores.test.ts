import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, describe, expect, it } from 'vitest';
import { createContentCache } from '../../src/platform/content-cache/create-content-cache';
import { memoryDigest } from '../../src/platform/digest/memory';
import { savedStateContract } from './saved-state';
import { textStores } from './text-stores';

const folder = mkdtempSync(join(tmpdir(), 'orvo-saved-'));
let count = 0;
afterAll(() => {
  rmSync(folder, { recursive: true });
});

describe.each(Object.entries(textStores(() => join(folder, `${++count}`))))('saved state: %s', (_name, create) => {
  it.each(Object.entries(savedStateContract))('%s', async (_promise, keep) => {
    const open = create();
    await expect(keep(async () => createContentCache(await open(), memoryDigest))).resolves.toBeUndefined();
  });
});
