import { expect, it } from 'vitest';
import { askDialogAnswerPreview, projectAskToolResult } from './ask-tool-result';
import { decodeAskToolWitness, encodeAskToolWitness, sameAskToolArguments, sameAskToolQuestions } from './ask-tool-witness';

const asked = (id: string, fields: object = {}) => ({ id, question: `${id}?`, options: [{ label: 'A' }, { label: 'B' }], ...fields });
const result = (id: string, selectedOptions: readonly string[], fields: object = {}) => ({
  id,
  question: `${id}?`,
  multi: false,
  options: ['A', 'B'],
  selectedOptions,
  ...fields,
});
const one = { questions: [asked('q')] };
const two = { questions: [asked('q'), asked('r', { multi: true })] };
const form = { html: '<form/>' };
const values = (timedOut: boolean, text: string) => ({ details: { answers: [], timedOut }, content: [{ type: 'text', text }] });

it.each<[string, object, unknown, string, string | undefined]>([
  ['a bare text', one, 'yes', 'answered', 'yes'],
  ['one answer in the details themselves', one, { details: result('q', ['A'], { id: undefined }) }, 'answered', 'A'],
  ['two answers', two, { details: { results: [result('q', ['B']), result('r', [], { multi: true })] } }, 'answered', 'q?：B\nr?：未选择'],
  ['a free answer', one, { details: { results: [result('q', [], { customInput: 'C' })] } }, 'answered', 'C'],
  ['an answer that came too late', one, { details: result('q', [], { timedOut: true }) }, 'timed_out', '未选择'],
  ['no choice', one, { details: result('q', []) }, 'cancelled', undefined],
  [
    'an entry that does not say whether several were allowed',
    one,
    { details: result('q', ['A'], { multi: undefined }) },
    'unavailable',
    undefined,
  ],
  ['details of one for two questions', two, { details: result('q', ['A']) }, 'unavailable', undefined],
  ['a chat instead', two, { details: { chatRedirect: true, questions: ['q?', 'r?'] } }, 'redirected', undefined],
  ['a filled form', form, { details: { answers: [{ name: 'n', question: 'Name', answer: '' }] } }, 'answered', '未选择'],
  ['the values of a form', form, values(false, 'User answers:\n{"n":"x"}'), 'answered', undefined],
  ['an empty form', form, values(false, 'User answers:\n{}'), 'unavailable', undefined],
  [
    'a form whose time ran out',
    form,
    values(true, 'No answer before the timeout; submitted the form\'s current values:\n{"n":""}'),
    'timed_out',
    undefined,
  ],
])('reads %s', (_name, args, value, outcome, preview) => {
  expect(projectAskToolResult(args, value, 'success')).toMatchObject({ outcome, ...(preview === undefined ? {} : { preview }) });
  expect(projectAskToolResult(args, value, 'success').preview).toBe(preview);
  expect([projectAskToolResult(args, value, 'error').outcome, projectAskToolResult(args, value, 'running').outcome]).toEqual([
    'error',
    'unavailable',
  ]);
});

const field = { id: 'f', name: 'f', form: 1, question: 'F', control: 'radio', options: [{ label: 'Red', value: '1' }] } as const;

it('shows an answer with the labels that the user saw', () => {
  expect(askDialogAnswerPreview([field], { answers: [{ id: 'f', selectedOptions: ['1'] }] })).toBe('Red');
  expect(askDialogAnswerPreview([field], { answers: [] })).toBeUndefined();
});

it('knows the same questions again', () => {
  const described = (description: string, header: string) => [asked('q', { header, options: [{ label: 'A', description }] })];
  const same = described(' why ', ' ');
  expect(sameAskToolQuestions({ questions: same }, described('why', ''))).toBe(true);
  expect(sameAskToolQuestions({ questions: same }, described('why', ' h'))).toBe(false);
  expect([sameAskToolQuestions(form, [field]), sameAskToolQuestions(form, same), sameAskToolQuestions(null, same)]).toEqual([
    true,
    false,
    false,
  ]);
  expect([
    sameAskToolArguments(form, { ...form }),
    sameAskToolArguments(form, { ...form, questions: same }),
    sameAskToolArguments({ questions: same }, { questions: same }),
  ]).toEqual([true, false, true]);
});

it('writes a witness of the questions, and believes no other', () => {
  const hash = `sha256:${'a'.repeat(64)}`;
  const text = encodeAskToolWitness('s', 't', one.questions) ?? '';
  expect(decodeAskToolWitness(text)).toEqual({
    kind: 'native-batch',
    sessionId: 's',
    toolCallId: 't',
    revision: 1,
    questions: one.questions,
  });
  expect(decodeAskToolWitness(encodeAskToolWitness('s', 't', [field], 2, hash) ?? '')).toMatchObject({ revision: 2, htmlHash: hash });
  const padded = (length: number) => `${' '.repeat(length - text.length)}${text}`;
  expect([padded(32_768), padded(32_769)].map((witness) => decodeAskToolWitness(witness) !== null)).toEqual([true, false]);
  expect([
    encodeAskToolWitness('s', 't', one.questions, 0),
    encodeAskToolWitness('s', 't', one.questions, 1, hash),
    encodeAskToolWitness('s', 't', [field]),
  ]).toEqual([null, null, null]);
  for (const change of [{ more: 1 }, { revision: 1.5 }, { htmlHash: hash.toUpperCase() }])
    expect(decodeAskToolWitness(JSON.stringify({ ...JSON.parse(text), ...change }))).toBeNull();
});
