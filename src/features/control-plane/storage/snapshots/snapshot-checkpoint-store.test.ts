import { describe, expect, it } from 'vitest';
import { createManualClock } from '../../../../../lib/manual-clock';
import { createSeededRandom } from '../../../../../lib/random';
import { createMemoryContentCache } from '../../../../platform/content-cache/memory';
import type { SnapshotChange, SnapshotCommitOptions } from '../model/snapshot-change';
import { entryIdOf, manifestKeyOf, SNAPSHOT_INDEX_KEY } from '../model/snapshot-format';
import { createSnapshotCheckpointStore } from './snapshot-checkpoint-store';
import type { SnapshotCheckpointStore } from './snapshot-checkpoint-store';
import { createSnapshotIO } from './snapshot-io';
import type { SnapshotLimits } from './snapshot-pruner';

const clock = createManualClock(1000);

/** A store as it is after a start of the app: it knows only what lies in `texts`. */
const start = (texts: Map<string, string>, limits?: SnapshotLimits) =>
  createSnapshotCheckpointStore({
    io: createSnapshotIO(createMemoryContentCache(texts)),
    clock,
    random: createSeededRandom(1),
    ...(limits === undefined ? {} : { limits }),
  });

const write = (key: string, data: unknown, durable = false): SnapshotChange => ({ domain: 'd', key, data, durable });
const remove = (key: string): SnapshotChange => ({ domain: 'd', key, remove: true });
const id = (key: string) => entryIdOf({ domain: 'd', key });

async function contents(store: SnapshotCheckpointStore, owner = 'me') {
  const manifest = await store.loadCheckpoint(owner);
  const wanted = Object.values(manifest?.entries ?? {});
  const loaded = await store.loadCheckpointContents(owner, wanted);
  return loaded === null ? null : Object.fromEntries(loaded.snapshots.map(({ key, data }) => [key, data]));
}

describe('commits', () => {
  const cursor = { boot: 'b', scope: '', seq: 7 };

  it.each<[string, readonly (readonly [readonly SnapshotChange[], SnapshotCommitOptions?])[], unknown, number | undefined]>([
    ['an empty checkpoint with a cursor', [[[], { cursor }]], {}, 7],
    [
      'the later of two writes, even when it restores what was stored',
      [[[write('a', 1)]], [[write('a', 2), write('a', 1)]]],
      { a: 1 },
      undefined,
    ],
    ['a write that was taken back', [[[write('a', 1), remove('a')]]], {}, undefined],
    ['the cursor through later writes', [[[write('a', 1)], { cursor }], [[write('b', null)]]], { a: 1, b: null }, 7],
    ['no cursor after a removal, even of nothing', [[[write('a', 1)], { cursor }], [[remove('x')]]], { a: 1 }, undefined],
    ['the given cursor despite a removal', [[[write('a', 1)]], [[remove('a')], { cursor }]], {}, 7],
    [
      'no cursor when told so',
      [
        [[write('a', 1)], { cursor }],
        [[], { cursor: null }],
      ],
      { a: 1 },
      undefined,
    ],
  ])('keep %s', async (_, commits, expected, seq) => {
    const texts = new Map<string, string>();
    const store = start(texts);
    for (const [changes, options] of commits) await store.commit('me', changes, options);
    for (const reader of [store, start(texts)]) {
      expect(await contents(reader)).toEqual(expected);
      expect((await reader.loadCheckpoint('me'))?.cursor?.seq).toBe(seq);
    }
  });
});
