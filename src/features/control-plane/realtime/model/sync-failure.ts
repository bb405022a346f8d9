// Why a read as of a cut can fail although nothing is wrong: the computer no longer keeps what it builds on.
import { fieldsOf, textOr } from '../../../../../lib/json';

const OUTDATED: readonly string[] = [
  'mobile.cut_stale',
  'mobile.diff_base_stale',
  'mobile.cursor_base_mismatch',
  'mobile.cut_geometry_mismatch',
];

function conflictOf(error: unknown): string {
  const { status, body } = fieldsOf(error);
  if (status !== 409) return '';
  try {
    return textOr(fieldsOf(fieldsOf(JSON.parse(textOr(body, '')))['error'])['code'], '');
  } catch {
    return '';
  }
}

/** Everything can be read again from a new cut. */
export const isOutdated = (error: unknown): boolean => OUTDATED.includes(conflictOf(error));
