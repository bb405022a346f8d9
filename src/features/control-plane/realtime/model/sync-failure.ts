// Why a read as of a cut can fail although nothing is wrong: the computer no longer keeps what it builds on.
import { fieldsOf } from '../../../../../lib/json';
import { failureCode } from '../../clients/model/failure-code';

const OUTDATED: readonly unknown[] = [
  'mobile.cut_stale',
  'mobile.diff_base_stale',
  'mobile.cursor_base_mismatch',
  'mobile.cut_geometry_mismatch',
];

/** Everything can be read again from a new cut. */
export const isOutdated = (error: unknown): boolean => fieldsOf(error)['status'] === 409 && OUTDATED.includes(failureCode(error));
