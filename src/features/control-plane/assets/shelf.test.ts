import { expect, it } from 'vitest';
import { createManualClock } from '../../../../lib/manual-clock';
import { memoryDigest } from '../../../platform/digest/memory';
import { createMemoryFiles } from '../../../platform/files/memory';
import { createMemoryLargeFiles } from '../../../platform/large-files/memory';
import { createStorageProcess } from '../../../platform/storage-faults';
import { createShelf } from './shelf';

function start(mostBytes: number) {
  const process = createStorageProcess();
  const files = createMemoryFiles(new Map(), process);
  const largeFiles = createMemoryLargeFiles(files, memoryDigest);
  const clock = createManualClock();
  const shelf = createShelf({ files, largeFiles, clock, mostBytes });
  const write = (id: string) => largeFiles.write(shelf.partOf(id), 0, new Uint8Array(100));
  return { process, largeFiles, clock, shelf, write };
}

it('looking at a file writes nothing, and keeps it longer than others', async () => {
  const { process, clock, shelf, write } = start(300);
  const add = async (id: string) => {
    await write(id);
    await shelf.publish(id, 'session-image');
    await clock.advance(1000);
  };
  for (const id of ['a', 'b', 'c']) await add(id);
  await shelf.find('a', 'session-image');
  const { changes } = process;
  await clock.advance(1000);
  for (const id of ['b', 'a', 'a', 'a']) await shelf.find(id, 'session-image');
  expect(process.changes).toBe(changes);
  await add('d');
  expect(await Promise.all(['a', 'b', 'c', 'd'].map(shelf.probe))).toEqual([100, 100, null, 100]);
});

it('files that were begun and given up do not stay for good', async () => {
  const { largeFiles, shelf, write } = start(300);
  const ids = Array.from({ length: 20 }, (_, at) => `part${at}`);
  for (const id of ids) {
    await write(id);
    await shelf.reach(id, { received: 100, size: 1000 });
  }
  const left = await Promise.all(ids.map((id) => largeFiles.size(shelf.partOf(id))));
  expect(left).toEqual(ids.map((_, at) => (at < 12 ? null : 100)));
  expect(await shelf.checkpoint('part19')).toEqual({ received: 100, size: 1000 });
});
