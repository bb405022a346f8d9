import { codedError } from '../../../../../lib/coded-error';

/** A page in place of an answer comes from somebody on the way, such as a hotel, whatever its status says: nothing was done. */
export function refusePage(text: string): void {
  if (/^\s*</.test(text)) throw codedError('invalid_response');
}
