// Permissions and questions as computers send them, in an older and a newer form, and as the app keeps them.
import { fieldsOf, isNumber, isRecord, isText, type JsonRecord, listOf, present, textOr } from '../../../../../lib/json';
import { readAskDialogQuestions } from './ask/ask-dialog';
import type { PendingPermission, PendingQuestion, QuestionChoice } from './pending-request';

/** Null when the record does not say what is asked, or in which session. */
function namesOf({ requestId, id, sessionId, sessionID }: JsonRecord): Pick<PendingPermission, 'id' | 'sessionID'> | null {
  const names = { id: textOr(requestId, textOr(id, '')), sessionID: textOr(sessionId, textOr(sessionID, '')) };
  return names.id === '' || names.sessionID === '' ? null : names;
}

export function normalizePendingPermission(value: unknown): PendingPermission | null {
  const record = fieldsOf(value);
  const names = namesOf(record);
  if (names === null) return null;
  const { always, suggestions, permission, title, tool, patterns, metadata, args } = record;
  const label = fieldsOf(record['sessionApproval'])['label'];
  return {
    ...names,
    permission: [permission, title, tool].find(isText) ?? '',
    patterns: listOf(patterns).filter(isText),
    metadata: isRecord(metadata) ? metadata : fieldsOf(args),
    always: listOf(Array.isArray(always) ? always : suggestions).filter(isText),
    ...(isText(label) ? { sessionApproval: { label } } : {}),
    ...(isRecord(tool) && 'messageID' in tool ? { tool } : {}),
  };
}

function readChoice(value: unknown): QuestionChoice {
  const { question, header, options, multiple, custom, doneOption, selectedOptions } = fieldsOf(value);
  return {
    question: textOr(question, ''),
    header: textOr(header, ''),
    options: listOf(options).map((option) => {
      const { label, description } = fieldsOf(option);
      return { label: textOr(label, ''), description: textOr(description, '') };
    }),
    multiple: multiple === true,
    custom: custom !== false,
    ...present({
      doneOption: textOr(doneOption, undefined),
      selectedOptions: Array.isArray(selectedOptions) ? selectedOptions.filter(isText) : undefined,
    }),
  };
}

/** Null also for a form that cannot be read. */
export function normalizePendingQuestion(value: unknown): PendingQuestion | null {
  const record = fieldsOf(value);
  const names = namesOf(record);
  if (names === null) return null;
  const { kind, questions, timeout, askIdentity, title, body, multi } = record;
  if (kind === 'ask') {
    const nativeAsk = readAskDialogQuestions(questions);
    if (nativeAsk === undefined) return null;
    return {
      ...names,
      questions: nativeAsk.map((asked) =>
        readChoice({ ...asked, header: asked.question, multiple: asked.multi === true, custom: true, doneOption: undefined }),
      ),
      nativeAsk,
      ...present({ timeout: isNumber(timeout) && timeout >= 0 ? timeout : undefined }),
    };
  }
  const identity = present({ askIdentity: isRecord(askIdentity) ? askIdentity : undefined });
  if (Array.isArray(questions)) return { ...names, questions: questions.map(readChoice), ...identity };
  const header = textOr(title, '');
  const question = isText(body) && body !== '' ? `${header}\n${body}` : header;
  return { ...names, questions: [readChoice({ ...record, header, question, multiple: multi, custom: kind === 'input' })], ...identity };
}
