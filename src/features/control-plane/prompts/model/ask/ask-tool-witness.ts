// Whether two calls of the ask tool ask the same thing, and the text that proves to the engine which questions were meant.
import { isNameUpTo, isRecord, parseJson, present } from '../../../../../../lib/json';
import { sameFact } from '../../../../../../lib/same-fact';
import { isNamedSha256 } from '../../../../../../lib/sha256';
import { type AskDialogQuestion, readAskDialogQuestions } from './ask-dialog';
import { ASK_HTML_DOCUMENT_LIMIT } from './ask-html-document';

const ASK_TOOL_WITNESS_LIMIT = 32_768;
const ID_LENGTH = 200;

interface AskToolWitness {
  readonly kind: 'native-batch';
  readonly sessionId: string;
  readonly toolCallId: string;
  readonly revision: number;
  readonly questions: readonly AskDialogQuestion[];
  /** The digest of the form that the questions were read from. */
  readonly htmlHash?: string;
}

const unlessBlank = (text: string | undefined) => (text?.trim() === '' ? undefined : text);

/** A copy of a valid list without the texts that say nothing. */
function nativeAskQuestions(value: unknown): readonly AskDialogQuestion[] | undefined {
  return readAskDialogQuestions(value)?.map(({ id, question, header, options, ...rest }) => ({
    id,
    question,
    ...present({ header: unlessBlank(header) }),
    options: options.map(({ label, description, preview, ...option }) => ({
      label,
      ...present({ description: unlessBlank(description)?.trim(), preview: unlessBlank(preview) }),
      ...option,
    })),
    ...rest,
  }));
}

function sameAskQuestions(a: unknown, b: unknown): boolean {
  const first = nativeAskQuestions(a);
  return first !== undefined && sameFact(first, nativeAskQuestions(b));
}

const hasHtml = (args: Readonly<Record<string, unknown>>) => typeof args['html'] === 'string';
const hasQuestions = (args: Readonly<Record<string, unknown>>) => args['questions'] !== undefined;
const areForms = (questions: readonly AskDialogQuestion[]) => questions.every(({ form }) => form !== undefined);

/** Whether a call with these arguments asks this list. */
export function sameAskToolQuestions(args: unknown, questions: unknown): boolean {
  if (!isRecord(args)) return false;
  if (!hasHtml(args) || hasQuestions(args)) return sameAskQuestions(args['questions'], questions);
  const list = readAskDialogQuestions(questions);
  return list !== undefined && areForms(list);
}

export function sameAskToolArguments(a: unknown, b: unknown): boolean {
  if (!isRecord(a) || !isRecord(b)) return false;
  if (hasHtml(a) || hasHtml(b)) return a['html'] === b['html'] && !hasQuestions(a) && !hasQuestions(b);
  return sameAskQuestions(a['questions'], b['questions']);
}

const isId = isNameUpTo(ID_LENGTH);

/** Null when the text is no witness. */
export function decodeAskToolWitness(text: string): AskToolWitness | null {
  if (text.length > ASK_HTML_DOCUMENT_LIMIT + ASK_TOOL_WITNESS_LIMIT) return null;
  const value = parseJson(text);
  if (!isRecord(value)) return null;
  const { kind, sessionId, toolCallId, revision, questions: list, htmlHash, ...others } = value;
  if (kind !== 'native-batch' || Object.keys(others).length > 0) return null;
  if (!isId(sessionId) || !isId(toolCallId) || !Number.isSafeInteger(revision) || (revision as number) < 1) return null;
  if (htmlHash === undefined ? text.length > ASK_TOOL_WITNESS_LIMIT : !isNamedSha256(htmlHash)) return null;
  const questions = nativeAskQuestions(list);
  if (questions?.every(({ form }) => (form !== undefined) === (htmlHash !== undefined)) !== true) return null;
  return { kind, sessionId, toolCallId, revision: revision as number, questions, ...present({ htmlHash: htmlHash as string | undefined }) };
}

/** Null when the questions or the size allow no witness. */
export function encodeAskToolWitness(
  sessionId: string,
  toolCallId: string,
  questions: unknown,
  revision = 1,
  htmlHash?: string,
): string | null {
  const text = JSON.stringify({
    kind: 'native-batch',
    sessionId,
    toolCallId,
    revision,
    questions: nativeAskQuestions(questions),
    htmlHash,
  });
  return decodeAskToolWitness(text) === null ? null : text;
}
