import { expect, it } from 'vitest';
import { createManualClock } from '../../../../lib/manual-clock';
import { createSeededRandom } from '../../../../lib/random';
import { createMemoryContentCache } from '../../../platform/content-cache/memory';
import { createMemoryFiles } from '../../../platform/files/memory';
import { createStorageProcess } from '../../../platform/storage-faults';
import { forgetCopies } from './forget-copies';
import { CHECKPOINT_SELECTIONS } from './model/checkpoint-selections';
import { manifestKeyOf } from './model/snapshot-format';
import { createSnapshotCheckpointStore } from './snapshots/snapshot-checkpoint-store';
import { createSnapshotIO } from './snapshots/snapshot-io';

it('keeps which computer was chosen, also when storage fails meanwhile', async () => {
  const texts = new Map<string, string>();
  const start = () =>
    createSnapshotCheckpointStore({
      io: createSnapshotIO(createMemoryContentCache(texts)),
      clock: createManualClock(1000),
      random: createSeededRandom(1),
    });
  const { domain, key } = CHECKPOINT_SELECTIONS.deviceChoice;
  const choice = async () => (await start().load('me', domain, key))?.data;
  await start().save('me', domain, key, 'pc');
  await start().save('pc', 'sessions', 'list', []);

  const fails = createStorageProcess((call) => (call.kind === 'read' && call.key === manifestKeyOf('me') ? 'fail' : undefined));
  await expect(forgetCopies(createMemoryContentCache(texts, fails), createMemoryFiles())).rejects.toThrow('storage_failed');
  expect(await choice()).toBe('pc');

  await forgetCopies(createMemoryContentCache(texts), createMemoryFiles());
  expect([await choice(), await start().load('pc', 'sessions', 'list')]).toEqual(['pc', null]);
});
