import { files } from '../files';
import { largeFiles } from '../large-files';
import { fileName } from './file-name';
import type { HandedFile } from './port';

const PIECE_BYTES = 1_048_576;

/** Answers where the copy lies. The one before goes: whoever got it has read it by now. */
export async function writeCopy({ name, content }: HandedFile): Promise<string> {
  const folder = `${files.cacheDirectory}handed/`;
  if (files.info(folder) !== null) files.delete(folder);
  files.makeDirectory(folder);
  const uri = folder + encodeURIComponent(fileName(name));
  if (typeof content === 'string') await largeFiles.copy(content, uri);
  else
    for (let at = 0; at < Math.max(content.length, 1); at += PIECE_BYTES) files.writeBytes(uri, at, content.subarray(at, at + PIECE_BYTES));
  return uri;
}
