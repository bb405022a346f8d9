import { describe, expect, it } from 'vitest';
import { type AskDialogQuestion, readAskDialogQuestions } from './ask-dialog';
import { askDialogAnswerFromRows, validAskDialogAnswer } from './ask-dialog-answer';
import { askFormFieldError } from './ask-form-field';

const plain = { id: 'q', question: '', options: [{ label: 'A' }, { label: 'B' }] };
const field = (control: string, fields: object = {}) => ({ id: 'f', name: 'f', form: 1, question: 'F', control, options: [], ...fields });
const choice = (control: string, fields: object = {}) =>
  field(control, { options: [{ label: 'A', value: '1' }, { label: 'B', disabled: true }, { label: 'C' }], ...fields });
const read = (question: object): AskDialogQuestion => {
  const [known] = readAskDialogQuestions([question]) ?? [];
  if (known === undefined) throw new Error('refused');
  return known;
};

describe('a list of questions', () => {
  const place = (...names: readonly string[]) => ({
    version: 1,
    sections: [{ title: [], fieldset: false, blocks: names.map((name) => ({ kind: 'field', name })) }],
  });
  const hidden = field('hidden', { id: 'h', name: 'h', defaultValue: '' });

  it.each<[string, unknown]>([
    ['128 questions', Array.from({ length: 128 }, (_, at) => ({ ...plain, id: `${at}` }))],
    [
      'a value that is another label',
      [
        {
          ...plain,
          options: [
            { label: 'A', value: 'B' },
            { label: 'B', value: 'A' },
          ],
        },
      ],
    ],
    [
      'a form of every control',
      ['text', 'textarea', 'email', 'url', 'number', 'date'].map((control) => field(control, { id: control, name: control })),
    ],
    ['a default that can be chosen', [choice('checkbox', { multi: true, defaultValue: ['1', 'C'], other: true })]],
    ['a document that places what shows', [field('text', { document: place('f') }), hidden]],
  ])('is taken with %s', (_name, list) => {
    expect(readAskDialogQuestions(list)).toEqual(list);
  });

  it.each<[string, unknown]>([
    ['nothing in it', []],
    ['129 questions', Array.from({ length: 129 }, (_, at) => ({ ...plain, id: `${at}` }))],
    ['one id twice', [plain, plain]],
    ['an empty label', [{ ...plain, options: [{ label: '' }] }]],
    [
      'one value twice',
      [
        {
          ...plain,
          options: [
            { label: 'A', value: 'x' },
            { label: 'B', value: 'x' },
          ],
        },
      ],
    ],
    ['a recommendation beyond its options', [{ ...plain, recommended: 2 }]],
    ['a field of forms on a plain question', [{ ...plain, defaultValue: 'A' }]],
    ['a disabled option on a plain question', [{ ...plain, options: [{ label: 'A', disabled: true }] }]],
    ['an unknown control', [field('colour')]],
    ['a choice without options', [field('radio')]],
    ['a default that is disabled', [choice('select', { defaultValue: ['B'] })]],
    ['two defaults for one choice', [choice('radio', { defaultValue: ['1', 'C'] })]],
    ['a free answer to a select', [choice('select', { other: false })]],
    ['limits on a text', [field('text', { min: 1 })]],
    ['a date that is none', [field('date', { min: '2023-02-29' })]],
    ['a hidden field that must be filled', [field('hidden', { defaultValue: 'x', required: true })]],
    ['a hidden field without a value', [field('hidden')]],
    ['null for a missing field', [{ ...plain, header: null }]],
    ['a document that places a hidden field', [field('text', { document: place('f', 'h') }), hidden]],
    ['a document that forgets a field', [field('text', { document: place() })]],
    ['a document on the second question', [hidden, field('text', { document: place('f') })]],
  ])('is refused with %s', (_name, list) => {
    expect(readAskDialogQuestions(list)).toBeUndefined();
  });

  it('loses what nobody knows', () => {
    expect(readAskDialogQuestions([{ ...plain, colour: 'red' }])).toEqual([plain]);
  });
});

describe('a field of a form', () => {
  const number = field('number', { min: 0, max: 10, step: 0.5 });
  it.each<[object, string, string | undefined]>([
    [number, '1.5', undefined],
    [number, ' 2 ', undefined],
    [number, '0x0a', undefined],
    [number, '1e1', undefined],
    [number, '0.75', 'Must use increments of 0.5'],
    [number, 'Infinity', 'Enter a number'],
    [number, '-1', 'Must be at least 0'],
    [number, '11', 'Must be at most 10'],
    [field('text', { required: true }), '  ', 'Required'],
    [field('text', { minLength: 5, pattern: 'a' }), 'ab', 'Needs at least 5 characters'],
    [field('text', { maxLength: 1 }), 'x'.repeat(32_769), 'At most 32768 characters'],
    [field('email', { maxLength: 3 }), 'a@b.c', 'At most 3 characters'],
    [field('email', { pattern: 'x' }), 'a b@c', 'Enter an email address'],
    [field('url'), 'host/path', 'Enter a full URL'],
    [field('url'), 'https://host', undefined],
    [field('text', { pattern: 'a|b' }), 'ab', 'Must match a|b'],
    [field('text', { pattern: `${'a'.repeat(40)}b` }), 'x', `Must match ${'a'.repeat(39)}…`],
    [field('text', { pattern: 'a)|(b' }), 'x', undefined],
    [field('date', { min: '2024-02-29', step: 3 }), '2024-02-29', undefined],
    [field('date', { min: '2024-02-29' }), '2024-02-28', 'Must be on or after 2024-02-29'],
    [field('date'), '0000-01-01', 'Use YYYY-MM-DD'],
    [field('hidden', { defaultValue: 'x' }), 'y', 'Hidden value changed'],
  ])('%o with "%s"', (question, customInput, message) => {
    expect(askFormFieldError(read(question), { id: 'f', selectedOptions: [], customInput })).toBe(message);
  });

  it.each<[object, readonly string[], string | undefined, string | undefined]>([
    [choice('radio', { required: true, other: true }), [], ' ', 'Required'],
    [choice('radio'), [], ' ', 'Custom input is not allowed for this control'],
    [choice('radio', { other: true }), ['1'], 'more', 'Choose only one option'],
    [choice('radio', { other: true }), ['1'], ' ', undefined],
    [choice('checkbox', { multi: true }), ['1', 'C'], undefined, undefined],
    [choice('checkbox', { multi: true }), ['B'], undefined, 'Choose from the available options'],
    [choice('select'), ['A'], undefined, 'Choose from the available options'],
  ])('%o with %j and "%s"', (question, selectedOptions, customInput, message) => {
    const item = { id: 'f', selectedOptions, ...(customInput === undefined ? {} : { customInput }) };
    expect(askFormFieldError(read(question), item)).toBe(message);
  });

  it('may stay empty when the time runs out, but not change', () => {
    const item = (customInput: string) => ({ id: 'f', selectedOptions: [], customInput });
    expect(askFormFieldError(read(field('number', { required: true })), item('x'), true)).toBeUndefined();
    expect(askFormFieldError(read(choice('radio', { required: true })), { id: 'f', selectedOptions: [] }, true)).toBeUndefined();
    expect(askFormFieldError(read(field('hidden', { defaultValue: 'x' })), item(''), true)).toBe('Hidden value changed');
    expect(askFormFieldError(read(field('text')), undefined)).toBe('Invalid answer');
  });
});

it('turns choices and entries into the answer', () => {
  const questions = [
    plain,
    { ...choice('checkbox', { multi: true, other: true }), id: 'c', name: 'c' },
    field('text', { defaultValue: 'as before' }),
  ].map(read);
  expect(askDialogAnswerFromRows(questions, [['B'], ['C', 'free', '1'], []], true)).toEqual({
    answers: [
      { id: 'q', selectedOptions: ['B'] },
      { id: 'c', selectedOptions: ['C', '1'], customInput: 'free' },
      { id: 'f', selectedOptions: [], customInput: 'as before' },
    ],
    timedOut: true,
  });
  for (const [rows, fault] of [
    [[['B']], 'Question count changed'],
    [[['B'], [], ['a', 'b']], 'Only one text answer is supported per control'],
    [[['x', 'y'], [], []], 'Only one custom answer is supported per question'],
    [[['B'], ['1', '1'], []], 'Invalid ask answer'],
    [[['B', ' '], [], []], 'Invalid ask answer'],
  ] as const)
    expect(() => askDialogAnswerFromRows(questions, rows)).toThrow(fault);
  const answers = [{ id: 'q', selectedOptions: ['A'] }];
  expect(
    [{ answers }, { answers, timedOut: true }, { answers, timedOut: false }, null].map((answer) =>
      validAskDialogAnswer([read(plain)], answer),
    ),
  ).toEqual([true, true, false, false]);
});
