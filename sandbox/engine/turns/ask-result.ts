// What the ask tool reports of an answer. Phones answer with a record per question, older ones with a text or a list of texts.
import { fieldsOf, isRecord, isText, listOf, type JsonRecord } from '../../../lib/json';
import type { AskedOption, AskedQuestion } from './step';

/**
 * Turns one answer into a result for each question. A record with the question's id comes first;
 * failing that, a form question reports its default, and a plain one picks the texts that match
 * its labels. Empty texts and values that are no text drop out on the way.
 */
const texts = (value: unknown): readonly string[] => (Array.isArray(value) ? listOf(value) : [value]).filter(isText).filter(Boolean);

const labelOf = ({ label }: AskedOption) => label;

function choiceFor(question: AskedQuestion, answer: unknown, isOnly: boolean): JsonRecord {
  const { id, options, control, defaultValue } = question;
  const own = listOf(fieldsOf(answer)['answers'])
    .filter(isRecord)
    .find((entry) => entry['id'] === id);
  if (own !== undefined) {
    const { selectedOptions, customInput } = own;
    return { selectedOptions: texts(selectedOptions), ...(isText(customInput) ? { customInput } : {}) };
  }
  // Nobody answered in time: the form goes as it stood.
  if (control !== undefined)
    return options.length > 0
      ? { selectedOptions: texts(defaultValue) }
      : { selectedOptions: [], customInput: texts(defaultValue)[0] ?? '' };
  const given = texts(answer);
  const labels = options.map(labelOf);
  // Text that fits no label can be assigned only when there is a single question. With the labels
  // `main` and `next`, the answer `main`, `fast` gives `main` as selected and `fast` as custom
  // input; among several questions `fast` is left out.
  const free = isOnly ? given.filter((text) => !labels.includes(text)) : [];
  return { selectedOptions: given.filter((text) => labels.includes(text)), ...(free.length === 0 ? {} : { customInput: free.join('、') }) };
}

export function askResult(questions: readonly AskedQuestion[], answer: unknown): JsonRecord {
  const timedOut = fieldsOf(answer)['timedOut'] === true;
  const results = questions.map((question) => ({
    id: question.id,
    question: question.question,
    multi: question.multi ?? false,
    options: question.options.map(labelOf),
    ...choiceFor(question, answer, questions.length === 1),
    ...(timedOut ? { timedOut } : {}),
  }));
  // A single result stands directly in `details`; several, or none, go under `results`.
  return { details: results.length === 1 ? results[0] : { results } };
}
