// The app's one snapshot store, over the phone's content cache.
import type { Clock } from '../../../../lib/clock';
import type { Random } from '../../../../lib/random';
import type { ContentCache } from '../../../platform/content-cache/port';
import type { NativeProofs } from '../../../platform/native-proofs/port';
import { createNativeSnapshotCheckpointObserver } from './snapshots/native-checkpoint-observer';
import { createSnapshotCheckpointStore } from './snapshots/snapshot-checkpoint-store';
import { createSnapshotIO } from './snapshots/snapshot-io';

interface DisplaySnapshotsDeps {
  readonly contentCache: ContentCache;
  readonly clock: Clock;
  readonly random: Random;
  readonly nativeProofs: NativeProofs | null;
  readonly buildStamp: string;
}

export const createDisplaySnapshots = ({ contentCache, clock, random, nativeProofs, buildStamp }: DisplaySnapshotsDeps) =>
  createSnapshotCheckpointStore({
    io: createSnapshotIO(contentCache),
    clock,
    random,
    observer: createNativeSnapshotCheckpointObserver(nativeProofs, buildStamp),
  });
