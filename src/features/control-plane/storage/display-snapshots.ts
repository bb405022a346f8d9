// The app's one snapshot store, over the phone's content cache, by the names under which the rest of the app uses it.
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

export type DisplaySnapshots = ReturnType<typeof createDisplaySnapshots>;

export function createDisplaySnapshots({ contentCache, clock, random, nativeProofs, buildStamp }: DisplaySnapshotsDeps) {
  const snapshotNativeIO = createSnapshotIO(contentCache);
  const observer = createNativeSnapshotCheckpointObserver(nativeProofs, buildStamp);
  const displaySnapshots = createSnapshotCheckpointStore({ io: snapshotNativeIO, clock, random, observer });
  return {
    displaySnapshots,
    /** Drafts and transfers keep records of their own beside the snapshots. */
    snapshotNativeIO,
    loadDisplaySnapshot: displaySnapshots.load,
    saveDisplaySnapshot: displaySnapshots.save,
    deleteDisplaySnapshot: displaySnapshots.delete,
    loadSnapshotCheckpoint: displaySnapshots.loadCheckpoint,
    loadSnapshotCheckpointContents: displaySnapshots.loadCheckpointContents,
    commitSnapshotCheckpoint: displaySnapshots.commit,
    protectSnapshotOwners: displaySnapshots.protectOwners,
    protectSnapshotEntries: displaySnapshots.protectEntries,
  };
}
