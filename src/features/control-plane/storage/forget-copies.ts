// What the phone has copied from its users' computers: sessions, their lists, catalogs, the work history, apps with their icons. The
// computers still have all of it. What exists only here stays: drafts, unsent prompts, chats in the cloud, what mini apps have saved,
// and which computer an account has chosen.
import type { ContentCache } from '../../../platform/content-cache/port';
import type { Files } from '../../../platform/files/port';
import { CHECKPOINT_SELECTIONS } from './model/checkpoint-selections';
import { indexText, manifestKeyOf, parseIndex, SNAPSHOT_INDEX_KEY, type SnapshotRecords } from './model/snapshot-format';
import { createSnapshotIO, type SnapshotIO } from './snapshots/snapshot-io';

const COPY =
  /^orvo\.mobile\.(?:snapshot\.v1\.(?!cloud-chat\.)|snapshot-manifest\.v1\.|conv-list\.|session-page\.|agent-catalog\.|app-icons$)/;

async function readChoices(io: SnapshotIO): Promise<SnapshotRecords> {
  const index = await io.read(SNAPSHOT_INDEX_KEY);
  try {
    return new Map([...parseIndex(index)].filter(([, { domain }]) => domain === CHECKPOINT_SELECTIONS.deviceChoice.domain));
  } catch {
    // It is damaged: then the computer is chosen anew.
    return new Map();
  }
}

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
    const choices = await readChoices(io);
    const kept = new Set([...choices.values()].flatMap(({ storageKey, ownerKey }) => [storageKey, manifestKeyOf(ownerKey)]));
    const keys = await cache.listContentCacheKeys();
    await Promise.all(keys.filter((key) => COPY.test(key) && !kept.has(key)).map(io.delete));
    await io.write(SNAPSHOT_INDEX_KEY, indexText(choices));
  });
}
