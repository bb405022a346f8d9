// What a call of the ask tool came to: who was asked what, and what was answered. Whatever cannot be read is "unavailable".
import {
  fieldsOf,
  isFlag,
  isNameUpTo,
  isRecord,
  isTextUpTo,
  type JsonRecord,
  orMissing,
  parseJson,
  present,
} from '../../../../../../lib/json';
import { sameFact } from '../../../../../../lib/same-fact';
import { ASK_TEXT_LENGTH, type AskDialogQuestion, optionValue, readAskDialogQuestions } from './ask-dialog';
import { validAskDialogAnswer } from './ask-dialog-answer';
import type { AskAnswerItem } from './ask-form-field';

type AskToolOutcome = 'answered' | 'timed_out' | 'cancelled' | 'redirected' | 'unavailable' | 'error';

interface AskToolResultItem {
  readonly id: string;
  readonly question: string;
  readonly answer: string;
  readonly timedOut: boolean;
}

interface AskToolResult {
  readonly outcome: AskToolOutcome;
  readonly question: string;
  readonly preview?: string;
  readonly items: readonly AskToolResultItem[];
}

const ENTRIES = 128;
const NAME_LENGTH = 128;
const ANSWERS_HEADER = 'User answers:';
const TIMEOUT_HEADER = "No answer before the timeout; submitted the form's current values:";

const isShortName = isNameUpTo(NAME_LENGTH);
const isEntry = isTextUpTo(ASK_TEXT_LENGTH);
const isFlagOrNone = orMissing(isFlag);

const shownAnswer = (texts: readonly (string | undefined)[]) => texts.filter(Boolean).join('、') || '未选择';

/** Every answer on a line of its own; a single one needs no question beside it. */
function previewOf(items: readonly Pick<AskToolResultItem, 'question' | 'answer'>[]): string {
  return items.map(({ question, answer }) => (items.length > 1 ? `${question}：${answer || '未选择'}` : answer || '未选择')).join('\n');
}

const outcomeOf = (timedOut: boolean): AskToolOutcome => (timedOut ? 'timed_out' : 'answered');

const bareAnswer = (question: string, result: unknown): AskToolResult | undefined =>
  typeof result === 'string' && result.trim() !== ''
    ? { outcome: 'answered', question, preview: result.slice(0, ASK_TEXT_LENGTH), items: [] }
    : undefined;

/** Whether one entry of the result belongs to this question and answers it. */
function isResultOf(question: AskDialogQuestion, value: unknown, isOnly: boolean): value is JsonRecord {
  if (!isRecord(value)) return false;
  const { id, multi, options, timedOut, note, selectedOptions, customInput } = value;
  return (
    (id === question.id || (isOnly && id === undefined)) &&
    value['question'] === question.question &&
    multi === (question.multi ?? false) &&
    sameFact(
      options,
      question.options.map(({ label }) => label),
    ) &&
    isFlagOrNone(timedOut) &&
    orMissing(isEntry)(note) &&
    validAskDialogAnswer([question], { answers: [{ id: question.id, selectedOptions, ...present({ customInput }) }] })
  );
}

function dialogResult(args: JsonRecord, result: unknown, status: string): AskToolResult {
  const questions = readAskDialogQuestions(args['questions']);
  const question = questions?.map((entry) => entry.question).join('\n') || '问题';
  const ended = (outcome: AskToolOutcome): AskToolResult => ({ outcome, question, items: [] });
  if (status === 'error') return ended('error');
  if (status === 'running') return ended('unavailable');
  const bare = bareAnswer(question, result);
  if (bare !== undefined) return bare;
  const details = fieldsOf(result)['details'];
  if (questions === undefined || !isRecord(details)) return ended('unavailable');
  const texts = questions.map((entry) => entry.question);
  if (details['chatRedirect'] === true && sameFact(details['questions'], texts)) return ended('redirected');
  const isOnly = questions.length === 1;
  const results: unknown = isOnly && details['results'] === undefined ? [details] : details['results'];
  if (!Array.isArray(results) || results.length !== questions.length) return ended('unavailable');
  const items: AskToolResultItem[] = [];
  for (const [index, entry] of questions.entries()) {
    const value: unknown = results[index];
    if (!isResultOf(entry, value, isOnly)) return ended('unavailable');
    const { selectedOptions, customInput } = value as unknown as AskAnswerItem;
    const timedOut = value['timedOut'] === true;
    if (entry.multi !== true && selectedOptions.length === 0 && customInput === undefined && !timedOut) return ended('cancelled');
    items.push({ id: entry.id, question: entry.question, answer: shownAnswer([...selectedOptions, customInput]), timedOut });
  }
  return { outcome: outcomeOf(items.some(({ timedOut }) => timedOut)), question, preview: previewOf(items), items };
}

/** The answers that the form itself lists, by the names of its fields. */
function readFormItems(answers: readonly unknown[], timedOut: boolean): readonly AskToolResultItem[] | undefined {
  const items: AskToolResultItem[] = [];
  for (const entry of answers) {
    if (!isRecord(entry)) return undefined;
    const { name, question, answer } = entry;
    if (!isShortName(name) || !isEntry(question) || !isEntry(answer)) return undefined;
    if (items.some(({ id }) => id === name)) return undefined;
    items.push({ id: name, question, answer, timedOut });
  }
  return items;
}

/** Whether the text of a result holds the values of a form. */
function holdsFormValues(content: unknown, timedOut: boolean): boolean {
  const [entry]: readonly unknown[] = Array.isArray(content) && content.length === 1 ? content : [];
  const text = fieldsOf(entry)['text'];
  const header = `${timedOut ? TIMEOUT_HEADER : ANSWERS_HEADER}\n`;
  if (typeof text !== 'string' || !text.startsWith(header)) return false;
  const entries = Object.entries(fieldsOf(parseJson(text.slice(header.length))));
  return entries.length > 0 && entries.length <= ENTRIES && entries.every(([name, value]) => isShortName(name) && isEntry(value));
}

function projectHtmlFormResult(result: unknown, status: string): AskToolResult {
  const ended = (outcome: AskToolOutcome): AskToolResult => ({ outcome, question: '表单', items: [] });
  if (status === 'error') return ended('error');
  if (status === 'running') return ended('unavailable');
  const bare = bareAnswer('表单', result);
  if (bare !== undefined) return bare;
  const details = fieldsOf(result)['details'];
  if (!isRecord(result) || !isRecord(details)) return ended('unavailable');
  const { answers, timedOut } = details;
  if (!Array.isArray(answers) || answers.length > ENTRIES || !isFlagOrNone(timedOut)) return ended('unavailable');
  if (answers.length === 0)
    return ended(holdsFormValues(result['content'], timedOut === true) ? outcomeOf(timedOut === true) : 'unavailable');
  const items = readFormItems(answers, timedOut === true);
  if (items === undefined) return ended('unavailable');
  const question = items.map((item) => item.question).join('\n');
  return { outcome: outcomeOf(timedOut === true), question, preview: previewOf(items), items };
}

export function projectAskToolResult(args: unknown, result: unknown, status: string): AskToolResult {
  const known = fieldsOf(args);
  return typeof known['html'] === 'string' ? projectHtmlFormResult(result, status) : dialogResult(known, result, status);
}

/** The answers on one line each, with the labels that the user saw; undefined when they do not fit the questions. */
export function askDialogAnswerPreview(questions: readonly AskDialogQuestion[], answer: unknown): string | undefined {
  if (!validAskDialogAnswer(questions, answer)) return undefined;
  const items = questions.map((entry, index) => {
    const { selectedOptions = [], customInput } = answer.answers[index] ?? {};
    const labels = selectedOptions.map((text) =>
      entry.form === undefined ? text : (entry.options.find((option) => optionValue(option) === text)?.label ?? text),
    );
    return { question: entry.question, answer: shownAnswer([...labels, customInput]) };
  });
  return previewOf(items);
}
