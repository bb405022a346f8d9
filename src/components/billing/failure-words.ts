import { isAbort } from '../../../lib/coded-error';
import { failureText } from '../../features/control-plane/core/failure-text';

/**
 * What to say of a failed read. One that something else has ended is no failure and says nothing (null), unless nothing is on
 * screen and the way on has to be offered.
 */
export function failureWords(error: unknown, fallback: string, nothingShown: boolean): string | null {
  if (isAbort(error)) return nothingShown ? fallback : null;
  return failureText(error, fallback);
}
