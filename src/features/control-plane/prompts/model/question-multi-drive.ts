// A question with several choices is asked one choice at a time, while its user has picked them all at once: the first answer is
// the user's, and the next questions of the same call are answered without being shown.
import type { JsonRecord } from '../../../../../lib/json';
import { sameFact } from '../../../../../lib/same-fact';
import type { PendingQuestion } from './pending-request';

export interface QuestionMultiDrive {
  readonly sessionId: string;
  /** The call that asks; absent when the computer does not name it. */
  readonly askIdentity?: JsonRecord;
  /** The choices that are still to be made, then the one that ends the question. */
  readonly queue: readonly string[];
  readonly doneLabel: string;
}

/** The computer counts the choices that it has already. */
const NEXT = /^\(\d+ selected\)\s/;

export function isNextOfSeries(series: QuestionMultiDrive | null, { sessionID, questions, askIdentity }: PendingQuestion): boolean {
  if (series === null || series.sessionId !== sessionID || !NEXT.test(questions[0]?.header ?? '')) return false;
  return series.askIdentity === undefined || sameFact(series.askIdentity, askIdentity);
}
