// What waits for the user, in the words of older engines.
import { fieldsOf, listOf, textOr, type JsonRecord } from '../../../lib/json';

/**
 * A label or description that is missing or not a text becomes an empty one, so both fields are
 * there in each option.
 */
const optionsOf = (options: unknown) =>
  listOf(options)
    .map(fieldsOf)
    .map(({ label, description }) => ({ label: textOr(label, ''), description: textOr(description, '') }));

export function olderRequest(request: JsonRecord): JsonRecord {
  const {
    requestId: id,
    sessionId: sessionID,
    title,
    tool,
    args,
    suggestions,
    kind,
    body,
    options,
    multi,
    questions,
    askIdentity,
    doneOption,
    selectedOptions,
  } = request;
  // The presence of a tool alone makes it a permission; kind is not looked at.
  if (tool !== undefined) return { id, sessionID, permission: title, patterns: [], metadata: args, always: suggestions };
  // An ask brings its own list; other kinds become a list of one. Empty parts are dropped before
  // joining, so a title without a body gets no line break at its end.
  const asked = kind === 'ask' ? listOf(questions).map(fieldsOf) : [{ question: [title, body].filter(Boolean).join('\n'), options, multi }];
  return {
    id,
    sessionID,
    questions: asked.map((question) => ({
      question: question['question'],
      header: textOr(question['question'], ''),
      options: optionsOf(question['options']),
      multiple: question['multi'] === true,
      custom: kind !== 'select',
      ...(doneOption === undefined ? {} : { doneOption, selectedOptions }),
    })),
    ...(askIdentity === undefined ? {} : { askIdentity }),
  };
}
