import { isAbort } from '../../../lib/coded-error';
import { failureDialog } from '../../features/control-plane/core/failure-text';
import { showDialog } from '../../platform/dialog';

/** Says in front of everything that something the user did has failed, and why. What was cancelled is no failure. */
export function tellFailure(error: unknown, title: string, why: string): void {
  if (!isAbort(error)) showDialog(failureDialog(error, title, why));
}
