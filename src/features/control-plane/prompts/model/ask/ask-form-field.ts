// Checks what a person entered into one field of a form. The first rule that fails gives the message, so their order matters.
import { readUrl } from '../../../../../../lib/read-url';
import { ASK_TEXT_LENGTH, type AskDialogQuestion, isAskDate, isChoice, optionValue } from './ask-dialog';
import { matchesAskPattern } from './ask-pattern';

export interface AskAnswerItem {
  readonly id: string;
  /** Labels for plain questions, values for form questions. */
  readonly selectedOptions: readonly string[];
  /** The free answer, or the text that was entered into the field. */
  readonly customInput?: string;
}

const STEP_TOLERANCE = 1e-8;
const SHOWN_PATTERN = 40;

function choiceError(question: AskDialogQuestion, { selectedOptions, customInput }: AskAnswerItem, timedOut: boolean): string | undefined {
  const isFree = question.other === true && typeof customInput === 'string' && customInput.length <= ASK_TEXT_LENGTH;
  if (customInput !== undefined && !isFree) return 'Custom input is not allowed for this control';
  const enabled = new Set(question.options.filter(({ disabled }) => disabled !== true).map(optionValue));
  if (new Set(selectedOptions).size < selectedOptions.length || !selectedOptions.every((value) => enabled.has(value)))
    return 'Choose from the available options';
  const count = selectedOptions.length + ((customInput ?? '').trim() === '' ? 0 : 1);
  if (question.multi !== true && count > 1) return 'Choose only one option';
  return question.required === true && !timedOut && count === 0 ? 'Required' : undefined;
}

function numberError({ min, max, step }: AskDialogQuestion, text: string): string | undefined {
  const value = Number(text.trim());
  if (!Number.isFinite(value)) return 'Enter a number';
  if (typeof min === 'number' && value < min) return `Must be at least ${min}`;
  if (typeof max === 'number' && value > max) return `Must be at most ${max}`;
  if (step === undefined) return undefined;
  const steps = (value - (typeof min === 'number' ? min : 0)) / step;
  return Math.abs(steps - Math.round(steps)) <= STEP_TOLERANCE ? undefined : `Must use increments of ${step}`;
}

function dateError({ min, max }: AskDialogQuestion, text: string): string | undefined {
  if (!isAskDate(text)) return 'Use YYYY-MM-DD';
  if (typeof min === 'string' && text < min) return `Must be on or after ${min}`;
  return typeof max === 'string' && text > max ? `Must be on or before ${max}` : undefined;
}

function textError(question: AskDialogQuestion, text: string): string | undefined {
  const { control, minLength, maxLength, pattern } = question;
  const ofNumber = control === 'number' ? numberError(question, text) : undefined;
  if (ofNumber !== undefined) return ofNumber;
  if (minLength !== undefined && text.length < minLength) return `Needs at least ${minLength} characters`;
  if (maxLength !== undefined && text.length > maxLength) return `At most ${maxLength} characters`;
  if (control === 'email' && !/^[^\s@]+@[^\s@]+$/.test(text)) return 'Enter an email address';
  if (control === 'url' && readUrl(text) === null) return 'Enter a full URL';
  if (pattern !== undefined && pattern !== '' && !matchesAskPattern(text, pattern))
    return `Must match ${pattern.length > SHOWN_PATTERN ? `${pattern.slice(0, SHOWN_PATTERN - 1)}…` : pattern}`;
  return control === 'date' ? dateError(question, text) : undefined;
}

/** The message to show under the field; undefined when the answer may be sent. May be called at every keystroke. */
export function askFormFieldError(question: AskDialogQuestion, item: AskAnswerItem | undefined, timedOut = false): string | undefined {
  if (question.form === undefined || question.control === undefined || item?.id !== question.id || !Array.isArray(item.selectedOptions))
    return 'Invalid answer';
  if (isChoice(question)) return choiceError(question, item, timedOut);
  const { customInput: text } = item;
  if (item.selectedOptions.length > 0 || typeof text !== 'string') return 'Invalid answer';
  if (text.length > ASK_TEXT_LENGTH) return `At most ${ASK_TEXT_LENGTH} characters`;
  if (question.control === 'hidden') return text === question.defaultValue ? undefined : 'Hidden value changed';
  if (timedOut) return undefined;
  if (text.trim() === '') return question.required === true ? 'Required' : undefined;
  return textError(question, text);
}
