// A selection as the computer takes it: one choice at a time, each answer turning one option on or off, and at last the option that
// ends the question.
import type { PendingQuestion, QuestionChoice } from './pending-request';
import type { QuestionMultiDrive } from './question-multi-drive';

/** "Done selecting", perhaps behind a sign. */
const DONE = /^(?:[^\p{L}\p{N}\s]+\s+)?done selecting$/iu;
const DEFAULT_DONE = '✔ Done selecting';

/** What turns one selection into another; each option once. */
const questionSelectionToggles = (before: readonly string[], wanted: readonly string[]): readonly string[] => [
  ...new Set([...before.filter((label) => !wanted.includes(label)), ...wanted.filter((label) => !before.includes(label))]),
];

/** The option that ends the question; undefined when it has none. */
export const askDoneOption = ({ options, doneOption }: Pick<QuestionChoice, 'options' | 'doneOption'>): string | undefined =>
  options.find(({ label }) => (doneOption === undefined ? DONE.test(label) : label === doneOption))?.label;

/** What is picked once the computer has an answer to such a question. */
export function selectionAfter(answer: string, selected: readonly string[], doneOption: string | undefined): readonly string[] {
  if (doneOption === undefined ? DONE.test(answer) : answer === doneOption) return selected;
  return selected.includes(answer) ? selected.filter((label) => label !== answer) : [...selected, answer];
}

/** The answers that make the user's selection: the first is given now, and the rest as the computer asks on. */
export function answersFor(
  { id, sessionID, questions: [asked], askIdentity }: PendingQuestion,
  wanted: readonly string[],
): { readonly first: string; readonly series: QuestionMultiDrive | null } {
  const doneLabel = (asked && askDoneOption(asked)) ?? DEFAULT_DONE;
  const [first, ...queue] = questionSelectionToggles(asked?.selectedOptions ?? [], wanted);
  if (first === undefined) return { first: doneLabel, series: null };
  const begun = { requestId: id, answer: first, picked: wanted };
  return { first, series: { sessionId: sessionID, queue, doneLabel, begun, ...(askIdentity === undefined ? {} : { askIdentity }) } };
}

/** What to say to the next question of a series, and what is left of it then. */
export function nextAnswer(series: QuestionMultiDrive, { questions: [asked] }: Pick<PendingQuestion, 'questions'>) {
  const [next, ...queue] = series.queue;
  return next === undefined
    ? { answer: (asked && askDoneOption(asked)) ?? series.doneLabel, left: null }
    : { answer: next, left: { ...series, queue } };
}
