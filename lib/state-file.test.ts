import { expect, it } from 'vitest';
import { createMemoryFiles } from '../src/platform/files/memory';
import { createStorageProcess, type StorageFault } from '../src/platform/storage-faults';
import { loadStateFile, saveStateFile } from './state-file';

it.each<[StorageFault, readonly (string | null)[]]>([
  ['end-before', [null, '[1]', '[1]', '[1]']],
  ['end-half', [null, '[1]', '[1]', '[1]']],
  ['end-after', ['[1]', '[1]', '[1]', '[2]']],
])('holds the old text or the new one, whenever the process ends: %s', (fault, texts) => {
  const found = texts.map((_, at) => {
    const entries = new Map();
    const files = createMemoryFiles(
      entries,
      createStorageProcess(({ kind, number }) => (kind === 'change' && number === at + 1 ? fault : undefined)),
    );
    const uri = `${files.documentDirectory}list.json`;
    const save = (text: string) => {
      saveStateFile(files, uri, text);
    };
    expect(() => {
      save('[1]');
      save('[2]');
    }).toThrow('process_ended');
    return loadStateFile(createMemoryFiles(entries), uri);
  });
  expect(found).toEqual(texts);
});
