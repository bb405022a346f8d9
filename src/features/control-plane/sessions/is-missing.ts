// Whether the computer no longer has a session that it refuses to read, to change or to delete. Programs name that as they like, and
// whoever stands in between may refuse as well: only a session that is in no list either is gone.
import { codedError } from '../../../../lib/coded-error';
import { fieldsOf, isRecord, listOf } from '../../../../lib/json';
import { isRefusal } from '../../../../lib/write-or-find';
import { failureCode } from '../clients/model/failure-code';
import type { Core } from '../runtime/core';
import type { Ask } from '../runtime/services';

/** Answers whether it is gone; fails when the computer cannot be asked. */
export const createIsMissing = ({ reading }: Pick<Core, 'reading'>, ask: Ask<'computer'>) =>
  async function isMissing(sessionId: string): Promise<boolean> {
    const job = reading();
    try {
      job.take(await ask.computer.read((calls) => calls.getAgentSessionDetail(sessionId)));
      return false;
    } catch (error) {
      if (!isRefusal(job.caught(error))) throw error;
      if (fieldsOf(error)['status'] === 404 && failureCode(error) === 'session.not_found') return true;
    }
    const { sessions } = fieldsOf(job.take(await ask.computer.read((calls) => calls.listSessions())));
    const ids = listOf(sessions).flatMap((row) => (isRecord(row) ? [row['id']] : []));
    // A program that has just begun may not have read them yet.
    if (ids.length === 0) throw codedError('sessions_not_listed');
    return !ids.includes(sessionId);
  };
