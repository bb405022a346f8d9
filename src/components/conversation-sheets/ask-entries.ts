// What a person has chosen and written in a dialog with questions, one entry for each question, and the answer that it makes.
import { type AskDialogQuestion, isChoice } from '../../features/control-plane/prompts/model/ask/ask-dialog';
import { type AskAnswerItem, askFormFieldError } from '../../features/control-plane/prompts/model/ask/ask-form-field';
import { askDoneOption } from '../../features/control-plane/prompts/model/multi-select';
import type { PendingQuestion, QuestionChoice } from '../../features/control-plane/prompts/model/pending-request';

/** Each may have a hundred answers to choose from: more of them come one after the other. */
export const QUESTIONS_AT_ONCE = 8;

export interface AskEntry {
  /** In the order in which they were chosen. */
  readonly chosen: readonly string[];
  readonly text: string;
}

export const toggled = (chosen: readonly string[], value: string): readonly string[] =>
  chosen.includes(value) ? chosen.filter((other) => other !== value) : [...chosen, value];

/** What was written counts once, also when it is one of the options. */
export function rowWithText({ chosen, text }: AskEntry): readonly string[] {
  const own = text.trim();
  return own === '' || chosen.includes(own) ? chosen : [...chosen, own];
}

// Questions with a typed control.

/** Among them there may be a plain question: it has options and always room for an answer of one's own. */
export const hasOptions = (question: AskDialogQuestion) => question.form === undefined || isChoice(question);
export const hasOther = (question: AskDialogQuestion) => question.form === undefined || question.other === true;

export const firstEntries = (questions: readonly AskDialogQuestion[]): readonly AskEntry[] =>
  questions.map(({ defaultValue = '' }) =>
    typeof defaultValue === 'string' ? { chosen: [], text: defaultValue } : { chosen: defaultValue, text: '' },
  );

export const entryWithOption = ({ multi }: AskDialogQuestion, { chosen, text }: AskEntry, value: string): AskEntry =>
  multi === true ? { chosen: toggled(chosen, value), text } : { chosen: [value], text: '' };

export function entryWithText(question: AskDialogQuestion, { chosen }: AskEntry, text: string): AskEntry {
  const isInstead = question.control === 'radio' || (question.form === undefined && question.multi !== true);
  return { chosen: isInstead && text.trim() !== '' ? [] : chosen, text };
}

const NOTHING: AskEntry = { chosen: [], text: '' };

export function answerItem(question: AskDialogQuestion, { chosen, text } = NOTHING): AskAnswerItem {
  if (!hasOptions(question)) return { id: question.id, selectedOptions: [], customInput: text };
  return { id: question.id, selectedOptions: chosen, ...(hasOther(question) && text !== '' ? { customInput: text } : {}) };
}

/** Anything goes as the answer to a plain question. */
export const entryError = (question: AskDialogQuestion, entry: AskEntry | undefined): string | undefined =>
  question.form === undefined ? undefined : askFormFieldError(question, answerItem(question, entry));

export function answerRow(question: AskDialogQuestion, entry = NOTHING): readonly string[] {
  if (!hasOptions(question)) return [entry.text];
  return hasOther(question) ? rowWithText(entry) : entry.chosen;
}

// Plain questions.

export const isSeveral = ({ nativeAsk }: Pick<PendingQuestion, 'nativeAsk'>, question: QuestionChoice) =>
  question.multiple || (nativeAsk === undefined && askDoneOption(question) !== undefined);

/** The only question is a selection that the computer asks for choice by choice. */
export const isSelection = ({ nativeAsk, questions: [first, ...more] }: PendingQuestion) =>
  nativeAsk === undefined && first !== undefined && more.length === 0 && isSeveral({}, first);

/** Whether there is an answer to everything. Of several things none may be the answer. */
export const isComplete = (request: PendingQuestion, entries: readonly AskEntry[]) =>
  request.questions.every((question, at) => {
    const entry = entries[at];
    return (request.nativeAsk !== undefined && question.multiple) || (entry !== undefined && rowWithText(entry).length > 0);
  });
