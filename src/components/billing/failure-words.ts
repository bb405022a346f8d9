import { isAbort } from '../../../lib/coded-error';

/**
 * What to say of a failed read. One that something else has ended is no failure and says nothing (null), unless nothing is on
 * screen and the way on has to be offered.
 */
export function failureWords(error: unknown, fallback: string, nothingShown: boolean): string | null {
  if (isAbort(error)) return nothingShown ? fallback : null;
  return error instanceof Error && error.message !== '' ? error.message : fallback;
}
