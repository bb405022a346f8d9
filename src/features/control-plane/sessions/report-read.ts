import { isAbort } from '../../../../lib/coded-error';
import { failureText } from '../core/failure-text';
import type { Core, Reading } from '../runtime/core';

export type ReportRead = (reading: Reading, error: unknown, fallback: string) => void;

/** Tells the user why a read has failed; not when it was cut off, and nobody waits for it any more. */
export const createReadReport =
  ({ domains, submit }: Pick<Core, 'domains' | 'submit'>): ReportRead =>
  ({ isCurrent }, error, fallback) => {
    if (!isAbort(error)) void submit([domains.ui.notice('conversation', failureText(error, fallback), 'failure', isCurrent)]);
  };
