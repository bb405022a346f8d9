// Small files of JSON that are replaced whole: whenever the process ends, the old text is there or the new one.
import type { Files } from '../src/platform/files/port';
import { parseJson } from './json';

const next = (uri: string) => `${uri}.tmp`;

export function saveStateFile(files: Pick<Files, 'writeText' | 'move'>, uri: string, text: string): void {
  files.writeText(next(uri), text);
  files.move(next(uri), uri);
}

/** Null when there is none. */
export function loadStateFile(files: Pick<Files, 'info' | 'readText'>, uri: string): string | null {
  if (files.info(uri) !== null) return files.readText(uri);
  if (files.info(next(uri)) === null) return null;
  // A move that was cut off may have left only the new text behind; the very first save, half of one.
  const text = files.readText(next(uri));
  return parseJson(text) === undefined ? null : text;
}
