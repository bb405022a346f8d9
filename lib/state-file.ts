// Small files that are replaced whole: whenever the process ends, the old text is there or the new one. Only the very first save
// can leave half a text behind.
import type { Files } from '../src/platform/files/port';

const next = (uri: string) => `${uri}.tmp`;

export function saveStateFile(files: Pick<Files, 'writeText' | 'move'>, uri: string, text: string): void {
  files.writeText(next(uri), text);
  files.move(next(uri), uri);
}

/** Null when there is none. */
export function loadStateFile(files: Pick<Files, 'info' | 'readText'>, uri: string): string | null {
  // A move that was cut off may have left only the new text behind.
  const found = [uri, next(uri)].find((place) => files.info(place) !== null);
  return found === undefined ? null : files.readText(found);
}
