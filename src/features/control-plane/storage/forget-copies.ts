// What the phone has copied from its users' computers: sessions, their lists, catalogs, the work history, apps with their icons. The
// computers still have all of it. What exists only here stays: drafts, unsent prompts, chats in the cloud, what mini apps have saved,
// and which computer an account has chosen.
import type { ContentCache } from '../../../platform/content-cache/port';
import type { Files } from '../../../platform/files/port';
import { CHECKPOINT_SELECTIONS } from './model/checkpoint-selections';
import { partIn } from './model/snapshot-format';
import { coordinatorOf } from './snapshots/snapshot-coordinator';
import { createSnapshotIO } from './snapshots/snapshot-io';
import { createSnapshotReader } from './snapshots/snapshot-reader';

const COPY =
  /^orvo\.mobile\.(?:snapshot\.v1\.(?!cloud-chat\.)|snapshot-(?:manifest|index)\.v1|conv-list\.|session-page\.|agent-catalog\.|app-icons$)/;

/** The pages of mini apps and where each was left; files that the computer has sent, until it knows that they are here. */
const COPIED = ['apps', 'app-state', 'orvo-relay'];
/** Copies for other apps, and of what the user has picked, taken or said. What is to be sent has a copy of its own. */
const PASSING = /^(?:orvo-session-.*|handed|picked|Audio|DocumentPicker|ImagePicker|ImageManipulator|VideoThumbnails)$/;

async function forgetFiles(files: Files): Promise<void> {
  await files.ready();
  const copied = COPIED.map((name) => files.documentDirectory + name).filter((uri) => files.info(uri) !== null);
  const passing = files.list(files.cacheDirectory).filter((name) => PASSING.test(name));
  for (const uri of [...copied, ...passing.map((name) => files.cacheDirectory + name)]) files.delete(uri);
}

export async function forgetCopies(cache: ContentCache, files: Files): Promise<void> {
  await forgetFiles(files);
  const io = createSnapshotIO(cache);
  await io.takeTurn(async () => {
    const { keys, manifests } = await createSnapshotReader(io, coordinatorOf(io)).allManifests();
    // Where it is damaged the computer is chosen anew.
    const hasChoice = (owner: string) =>
      Object.values(manifests.get(owner)?.entries ?? {}).some(({ domain }) => domain === CHECKPOINT_SELECTIONS.deviceChoice.domain);
    await Promise.all(keys.filter((key) => COPY.test(key) && !hasChoice(partIn(key)?.owner ?? '')).map(io.delete));
  });
}
