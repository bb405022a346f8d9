// The questions that the engine's ask tool puts to the user. A plain question is answered with the labels of its options; a form
// question has a typed control and is answered with values or entered text. A list that breaks any rule is refused as a whole.
import { isFlag, isNameUpTo, isRecord, isTextUpTo, isWholeUpTo, type JsonRecord, present } from '../../../../../../lib/json';
import { type AskHtmlDocument, askHtmlFieldNames, readAskHtmlDocument } from './ask-html-document';

export const ASK_FORM_PROTOCOL = 1;

export type AskControl = 'text' | 'textarea' | 'email' | 'url' | 'number' | 'date' | 'radio' | 'checkbox' | 'select' | 'hidden';

interface AskDialogOption {
  readonly label: string;
  readonly description?: string;
  readonly preview?: string;
  /** Stands for the option in a form's answer; its label does when there is none. */
  readonly value?: string;
  readonly disabled?: boolean;
}

export interface AskDialogQuestion {
  readonly id: string;
  readonly question: string;
  readonly header?: string;
  readonly options: readonly AskDialogOption[];
  readonly multi?: boolean;
  /** The place of the recommended option. */
  readonly recommended?: number;
  /** Makes it a form question; what follows belongs to those only. */
  readonly form?: typeof ASK_FORM_PROTOCOL;
  readonly name?: string;
  readonly control?: AskControl;
  readonly defaultValue?: string | readonly string[];
  readonly required?: boolean;
  readonly min?: number | string;
  readonly max?: number | string;
  readonly step?: number;
  readonly placeholder?: string;
  readonly group?: string;
  /** Only on the first question: how the whole form is laid out. */
  readonly document?: AskHtmlDocument;
  /** A free answer is possible besides the options. */
  readonly other?: boolean;
  readonly pattern?: string;
  readonly minLength?: number;
  readonly maxLength?: number;
}

export const ASK_TEXT_LENGTH = 32_768;
const ENTRIES = 128;
const ID_LENGTH = 128;
const QUESTION_LENGTH = 4000;
const LABEL_LENGTH = 1024;
const PATTERN_LENGTH = 4096;

const CHOICES: readonly unknown[] = ['radio', 'checkbox', 'select'];
const CONTROLS: readonly unknown[] = ['text', 'textarea', 'email', 'url', 'number', 'date', 'hidden', ...CHOICES];

export const isChoice = ({ control }: Pick<AskDialogQuestion, 'control'>) => CHOICES.includes(control);
export const optionValue = ({ value, label }: AskDialogOption) => value ?? label;

const DAYS = [31, 28, 31, 30, 31, 30, 31, 31, 30, 31, 30, 31];

/** A real day, written as YYYY-MM-DD. Such texts are in the order of the calendar. */
export function isAskDate(value: unknown): value is string {
  const [, year, month, day] = (typeof value === 'string' && /^([0-9]{4})-([0-9]{2})-([0-9]{2})$/.exec(value)) || [];
  const [y, m, d] = [Number(year), Number(month), Number(day)];
  const isLeap = y % 4 === 0 && (y % 100 !== 0 || y % 400 === 0);
  return y >= 1 && d >= 1 && d <= (m === 2 && isLeap ? 29 : (DAYS[m - 1] ?? 0));
}

type Check = (value: unknown) => boolean;
const never: Check = () => false;

type Checks = Readonly<Record<string, Check>>;

/** Whether every field that is there is as it must be. */
const holds = (record: JsonRecord, checks: Checks) =>
  Object.entries(checks).every(([field, check]) => record[field] === undefined || check(record[field]));

const OPTION: Checks = {
  description: isTextUpTo(ASK_TEXT_LENGTH),
  preview: isTextUpTo(ASK_TEXT_LENGTH),
  value: isTextUpTo(LABEL_LENGTH),
};

/** Labels are unique, and so are the values that stand for them. */
function readOptions(list: unknown, isForm: boolean): readonly AskDialogOption[] | undefined {
  if (!Array.isArray(list) || list.length > ENTRIES) return undefined;
  const options: AskDialogOption[] = [];
  const checks = { ...OPTION, disabled: isForm ? isFlag : never };
  for (const entry of list as readonly unknown[]) {
    if (!isRecord(entry) || !isNameUpTo(LABEL_LENGTH)(entry['label']) || !holds(entry, checks)) return undefined;
    const { label, description, preview, value, disabled } = entry as unknown as AskDialogOption;
    options.push({ label, ...present({ description, preview, value, disabled }) });
  }
  const isUnique = (texts: readonly string[]) => new Set(texts).size === texts.length;
  return isUnique(options.map(({ label }) => label)) && isUnique(options.map(optionValue)) ? options : undefined;
}

const FORM: Checks = {
  form: (value) => value === ASK_FORM_PROTOCOL,
  control: (value) => CONTROLS.includes(value),
  required: isFlag,
  placeholder: isTextUpTo(LABEL_LENGTH),
  group: isTextUpTo(LABEL_LENGTH),
  pattern: isTextUpTo(PATTERN_LENGTH),
  minLength: isWholeUpTo(ASK_TEXT_LENGTH),
  maxLength: isWholeUpTo(ASK_TEXT_LENGTH),
};

/** What only some controls may carry. */
function controlChecks(control: unknown): Checks {
  const isNumeric = control === 'number' || control === 'date';
  const isLimit = control === 'number' ? Number.isFinite : control === 'date' ? isAskDate : never;
  return {
    min: isLimit,
    max: isLimit,
    step: isNumeric ? (value) => Number.isFinite(value) && (value as number) > 0 : never,
    other: control === 'radio' || control === 'checkbox' ? isFlag : never,
  };
}

const FORM_FIELDS = [
  'name',
  'control',
  'defaultValue',
  'required',
  'min',
  'max',
  'step',
  'placeholder',
  'group',
  'document',
  'other',
  'pattern',
  'minLength',
  'maxLength',
] as const;

function isDefault(value: unknown, { control, multi, options }: Pick<AskDialogQuestion, 'control' | 'multi' | 'options'>): boolean {
  if (!isChoice({ control } as AskDialogQuestion)) return value === undefined ? control !== 'hidden' : isTextUpTo(ASK_TEXT_LENGTH)(value);
  if (value === undefined) return true;
  if (!Array.isArray(value) || new Set(value).size < value.length || (multi !== true && value.length > 1)) return false;
  const enabled = new Set<unknown>(options.filter(({ disabled }) => disabled !== true).map(optionValue));
  return value.every((entry) => enabled.has(entry));
}

function readFormFields(entry: JsonRecord, options: readonly AskDialogOption[], isFirst: boolean): Partial<AskDialogQuestion> | undefined {
  const { control, defaultValue, document } = entry;
  if (entry['name'] !== entry['id'] || control === undefined || !holds(entry, { ...FORM, ...controlChecks(control) })) return undefined;
  const question = { ...(entry as unknown as AskDialogQuestion), options };
  if (isChoice(question) !== options.length > 0 || !isDefault(defaultValue, question)) return undefined;
  if (control === 'hidden' && question.required === true) return undefined;
  const layout = document === undefined ? undefined : isFirst ? readAskHtmlDocument(document) : undefined;
  if (document !== undefined && layout === undefined) return undefined;
  const copy = Object.fromEntries(FORM_FIELDS.map((field) => [field, entry[field]]));
  return present({
    form: ASK_FORM_PROTOCOL,
    ...copy,
    defaultValue: Array.isArray(defaultValue) ? [...(defaultValue as readonly string[])] : defaultValue,
    document: layout,
  }) as Partial<AskDialogQuestion>;
}

function readQuestion(entry: unknown, isFirst: boolean): AskDialogQuestion | undefined {
  if (!isRecord(entry)) return undefined;
  const isForm = entry['form'] !== undefined;
  const options = readOptions(entry['options'], isForm);
  if (options === undefined || !isNameUpTo(ID_LENGTH)(entry['id']) || !isTextUpTo(QUESTION_LENGTH)(entry['question'])) return undefined;
  if (!holds(entry, { header: isTextUpTo(LABEL_LENGTH), multi: isFlag, recommended: isWholeUpTo(options.length - 1) })) return undefined;
  const form = isForm ? readFormFields(entry, options, isFirst) : FORM_FIELDS.some((field) => entry[field] !== undefined) ? undefined : {};
  if (form === undefined) return undefined;
  const { id, question, header, multi, recommended } = entry as unknown as AskDialogQuestion;
  return { id, question, ...present({ header }), options, ...present({ multi, recommended }), ...form };
}

/** Whether the document of a form places every visible control exactly once, and nothing else. */
function isLaidOut(questions: readonly AskDialogQuestion[]): boolean {
  const document = questions[0]?.document;
  if (document === undefined) return true;
  const visible = new Set(questions.filter(({ control }) => control !== 'hidden').map(({ name }) => name));
  const placed = askHtmlFieldNames(document);
  return questions.every(({ form }) => form !== undefined) && placed.length === visible.size && placed.every((name) => visible.has(name));
}

/** A copy of a valid list with nothing but the known fields, in their order. */
export function readAskDialogQuestions(value: unknown): readonly AskDialogQuestion[] | undefined {
  if (!Array.isArray(value) || value.length === 0 || value.length > ENTRIES) return undefined;
  const questions: AskDialogQuestion[] = [];
  for (const entry of value as readonly unknown[]) {
    const question = readQuestion(entry, questions.length === 0);
    if (question === undefined || questions.some(({ id }) => id === question.id)) return undefined;
    questions.push(question);
  }
  return isLaidOut(questions) ? questions : undefined;
}
