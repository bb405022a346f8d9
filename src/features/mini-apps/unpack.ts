// Writes what an archive holds into a directory, file by file. A large one takes seconds in the phone's engine, so there are pauses.
import { type Clock, wait } from '../../../lib/clock';
import { joinBytes } from '../../../lib/join-bytes';
import { placeOf } from '../../platform/files/place-of';
import type { Files } from '../../platform/files/port';
import { type ArchiveEntry, contentsOf } from './model/read-archive';

export { isSafeRelPath, readArchive, refusedPackage } from './model/read-archive';

/** What is written at once, as far as it came in smaller pieces. */
const PIECE = 524_288;
/** After this long everybody else has a turn: taps, drawings, other calls. */
const TURN_MS = 12;

export async function unpack(
  { files, clock }: { readonly files: Files; readonly clock: Clock },
  archive: Uint8Array,
  entries: readonly ArchiveEntry[],
  directory: string,
): Promise<void> {
  let since = clock.monotonic();
  const pause = async () => {
    if (clock.monotonic() - since < TURN_MS) return;
    await wait(clock, 0);
    since = clock.monotonic();
  };
  for (const entry of entries) {
    const names = entry.name.split('/');
    const uri = placeOf(directory, ...names);
    files.makeDirectory(names.length === 1 ? directory : placeOf(directory, ...names.slice(0, -1)));
    let written = 0;
    let held: Uint8Array[] = [];
    let size = 0;
    const write = () => {
      files.writeBytes(uri, written, joinBytes(held));
      written += size;
      [held, size] = [[], 0];
    };
    for (const piece of contentsOf(archive, entry)) {
      held.push(piece);
      size += piece.length;
      if (size >= PIECE) write();
      await pause();
    }
    if (size > 0 || written === 0) write();
  }
}
