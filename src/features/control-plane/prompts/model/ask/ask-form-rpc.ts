// Carries the questions of a form, and their answers, through a channel that knows only plain questions: labels, several choices and
// one free answer each. What does not fit travels beside it, under a token that ties an answer to the list that asked for it.
import { codedError } from '../../../../../../lib/coded-error';
import { isFlag, isRecord, isText, parseJson, present, type JsonRecord } from '../../../../../../lib/json';
import { type AskDialogQuestion, optionValue, readAskDialogQuestions } from './ask-dialog';
import { validAskDialogAnswer } from './ask-dialog-answer';
import type { AskAnswerItem } from './ask-form-field';

const VERSION = 1;
const TOKEN = /^[a-z\d-]{8,128}$/i;
const LEAST_TOKEN = 8;

interface RpcForm {
  readonly version: typeof VERSION;
  readonly token: string;
  /** The same on every question of the list. */
  readonly timeout?: number;
  /** The question's own, since every one travels as one with several choices. */
  readonly multi?: boolean;
}

type AskFormRpcQuestion = AskDialogQuestion & { readonly rpcForm: RpcForm };

interface AskFormRpcTransport {
  readonly questions: readonly AskDialogQuestion[];
  readonly transport: unknown;
  readonly token: string;
  readonly timeout?: number;
}

interface AskFormRpcResult extends AskAnswerItem {
  readonly timedOut?: true;
}

const prefixOf = (token: string) => `orvo-rpc-form-v${VERSION}:${token}:`;
const isTimeout = (value: unknown): value is number | undefined =>
  value === undefined || (typeof value === 'number' && Number.isFinite(value) && value >= 0);

export function encodeAskFormRpcQuestions(
  questions: readonly AskDialogQuestion[],
  token: string,
  timeout?: number,
): readonly AskFormRpcQuestion[] {
  const isForm = questions.length > 0 && questions.every(({ form }) => form !== undefined);
  if (!TOKEN.test(token) || !isForm || !isTimeout(timeout)) throw codedError('Invalid form RPC transport');
  return questions.map((question) => {
    const { options, defaultValue, multi } = question;
    return {
      ...question,
      options: options.map((option) => ({ ...option })),
      ...present({ defaultValue: Array.isArray(defaultValue) ? [...(defaultValue as readonly string[])] : defaultValue }),
      multi: true,
      rpcForm: { version: VERSION, token, ...present({ timeout, multi }) },
    };
  });
}

const isRpcForm = (value: unknown): value is RpcForm & JsonRecord =>
  isRecord(value) &&
  value['version'] === VERSION &&
  isText(value['token']) &&
  value['token'].length >= LEAST_TOKEN &&
  isTimeout(value['timeout']) &&
  (value['multi'] === undefined || isFlag(value['multi']));

/** Absent for a list that was not made by the other side of this. */
export function decodeAskFormRpcQuestions(transport: unknown): AskFormRpcTransport | undefined {
  if (!Array.isArray(transport)) return undefined;
  const forms: RpcForm[] = [];
  const copies: JsonRecord[] = [];
  for (const entry of transport as readonly unknown[]) {
    if (!isRecord(entry) || !isRpcForm(entry['rpcForm'])) return undefined;
    const { rpcForm, multi: _, ...question } = entry as JsonRecord & { readonly rpcForm: RpcForm };
    forms.push(rpcForm);
    copies.push({ ...question, ...present({ multi: rpcForm.multi }) });
  }
  const [first] = forms;
  if (first === undefined || forms.some(({ token, timeout }) => token !== first.token || timeout !== first.timeout)) return undefined;
  const questions = readAskDialogQuestions(copies);
  if (questions === undefined || questions.some(({ form }) => form === undefined)) return undefined;
  return { questions, transport, token: first.token, ...present({ timeout: first.timeout }) };
}

export function encodeAskFormRpcAnswer(transport: unknown, answer: unknown): { readonly answers: readonly AskAnswerItem[] } {
  const list = decodeAskFormRpcQuestions(transport);
  if (list === undefined || !validAskDialogAnswer(list.questions, answer)) throw codedError('Invalid form RPC answer');
  const timedOut = answer.timedOut === true;
  return {
    answers: list.questions.map(({ id, options }, index) => {
      const { selectedOptions = [], customInput } = answer.answers[index] ?? {};
      const labels = selectedOptions.map((value) => options.find((option) => optionValue(option) === value)?.label ?? value);
      const envelope = { id, ...present({ customInput }), timedOut };
      return { id, selectedOptions: labels, customInput: prefixOf(list.token) + JSON.stringify(envelope) };
    }),
  };
}

export function decodeAskFormRpcResults(transport: unknown, results: unknown): readonly AskFormRpcResult[] {
  const list = decodeAskFormRpcQuestions(transport);
  if (list === undefined || !Array.isArray(results) || results.length !== list.questions.length)
    throw codedError('Invalid form RPC results');
  return list.questions.map((question, index) => readResult(question, results[index], prefixOf(list.token)));
}

function readResult({ id, options }: AskDialogQuestion, result: unknown, prefix: string): AskFormRpcResult {
  if (!isRecord(result) || !Array.isArray(result['selectedOptions'])) throw codedError('Invalid form RPC results');
  const { customInput: free, selectedOptions } = result;
  if (result['id'] !== id || !isText(free) || !free.startsWith(prefix)) throw codedError('Invalid form RPC result identity');
  const envelope = parseJson(free.slice(prefix.length));
  if (envelope === undefined) throw codedError('Invalid form RPC result envelope');
  if (!isRecord(envelope) || envelope['id'] !== id || !isFlag(envelope['timedOut'])) throw codedError('Invalid form RPC result payload');
  const { customInput, timedOut } = envelope;
  if ('customInput' in envelope && !isText(customInput)) throw codedError('Invalid form RPC custom input');
  const values = (selectedOptions as readonly unknown[]).map((label) => {
    const option = options.find((one) => one.label === label);
    if (option === undefined) throw codedError('Invalid form RPC selected option');
    return optionValue(option);
  });
  return { id, selectedOptions: values, ...(isText(customInput) && { customInput }), ...(timedOut === true && { timedOut }) };
}
