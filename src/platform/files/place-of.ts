import { codedError } from '../../../lib/coded-error';

/** The address below a directory that stands for these names. They come from anywhere: none leads out of the directory. */
export function placeOf(directory: string, ...names: readonly string[]): string {
  if (names.some((name) => /^\.{0,2}$/.test(name))) throw codedError('file_name_invalid');
  return directory + names.map(encodeURIComponent).join('/');
}
