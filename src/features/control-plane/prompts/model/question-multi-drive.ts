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
  /** The question that the user saw, what was sent to it, and all that was picked. */
  readonly begun: { readonly requestId: string; readonly answer: string; readonly picked: readonly string[] };
}

/** The computer counts the choices that it has already. */
const NEXT = /^\(\d+ selected\)\s/;

/** The same for each question of one call. */
export const withoutCount = (title: string): string => title.replace(NEXT, '');

export function isNextOfSeries(series: QuestionMultiDrive | null, { sessionID, questions, askIdentity }: PendingQuestion): boolean {
  if (series === null || series.sessionId !== sessionID || !NEXT.test(questions[0]?.header ?? '')) return false;
  return series.askIdentity === undefined || sameFact(series.askIdentity, askIdentity);
}

/** What a conversation says of an answer: all that was picked, not the choice that went first. */
export const wholeAnswer = (series: QuestionMultiDrive | null, { requestId, answer }: JsonRecord): unknown =>
  series?.begun.requestId === requestId && series?.begun.answer === answer ? series?.begun.picked : answer;
