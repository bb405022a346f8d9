// The user's answer to a list of questions, in the form in which the engine takes it. An answer that breaks a rule is never sent.
import { codedError } from '../../../../../../lib/coded-error';
import { isRecord, present, textOr } from '../../../../../../lib/json';
import { ASK_TEXT_LENGTH, type AskDialogQuestion, isChoice, optionValue } from './ask-dialog';
import { type AskAnswerItem, askFormFieldError } from './ask-form-field';

interface AskDialogAnswer {
  /** One for each question, in their order. */
  readonly answers: readonly AskAnswerItem[];
  /** Only when it was sent because the time ran out. */
  readonly timedOut?: true;
}

function isAnswerItem(value: unknown): value is AskAnswerItem {
  if (!isRecord(value)) return false;
  const { selectedOptions: selected, customInput } = value;
  return (
    Array.isArray(selected) &&
    selected.every((text) => typeof text === 'string') &&
    new Set(selected).size === selected.length &&
    (customInput === undefined || typeof customInput === 'string')
  );
}

function isPlainAnswer({ options, multi }: AskDialogQuestion, { selectedOptions, customInput = '' }: AskAnswerItem): boolean {
  return (
    selectedOptions.every((text) => options.some(({ label }) => label === text)) &&
    customInput.length <= ASK_TEXT_LENGTH &&
    (multi === true || selectedOptions.length + (customInput === '' ? 0 : 1) <= 1)
  );
}

export function validAskDialogAnswer(questions: readonly AskDialogQuestion[], answer: unknown): answer is AskDialogAnswer {
  if (!isRecord(answer)) return false;
  const { answers, timedOut } = answer;
  if (!Array.isArray(answers) || answers.length !== questions.length || (timedOut !== undefined && timedOut !== true)) return false;
  return questions.every((question, index) => {
    const item: unknown = answers[index];
    if (!isAnswerItem(item) || item.id !== question.id) return false;
    return question.form === undefined ? isPlainAnswer(question, item) : askFormFieldError(question, item, timedOut === true) === undefined;
  });
}

function itemFromRow(question: AskDialogQuestion, row: readonly string[]): AskAnswerItem {
  const { id, form, options, defaultValue } = question;
  if (form !== undefined && !isChoice(question)) {
    if (row.length > 1) throw codedError('Only one text answer is supported per control');
    return { id, selectedOptions: [], customInput: row[0] ?? textOr(defaultValue, '') };
  }
  const known = new Set(options.map((option) => (form === undefined ? option.label : optionValue(option))));
  const free = row.filter((text) => !known.has(text));
  if (free.length > 1 || (free.length > 0 && form !== undefined && question.other !== true))
    throw codedError('Only one custom answer is supported per question');
  return { id, selectedOptions: row.filter((text) => known.has(text)), ...present({ customInput: free[0] }) };
}

/** The answer out of what was chosen and entered, one row for each question. Throws an error that names the fault. */
export function askDialogAnswerFromRows(
  questions: readonly AskDialogQuestion[],
  rows: readonly (readonly string[])[],
  timedOut = false,
): AskDialogAnswer {
  if (rows.length !== questions.length) throw codedError('Question count changed');
  const answers = questions.map((question, index) => itemFromRow(question, rows[index] ?? []));
  const answer: AskDialogAnswer = timedOut ? { answers, timedOut } : { answers };
  if (!validAskDialogAnswer(questions, answer)) throw codedError('Invalid ask answer');
  return answer;
}
