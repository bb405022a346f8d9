import { expect, it } from 'vitest';
import { decodeAskSelectionState } from './ask/ask-selection-state';
import { answersFor, askDoneOption, nextAnswer } from './multi-select';
import { wholeAnswer } from './question-multi-drive';

const choice = (options: readonly string[], selectedOptions: readonly string[] = []) => ({
  question: '',
  header: '',
  options: options.map((label) => ({ label, description: '' })),
  multiple: true,
  custom: false,
  selectedOptions,
});

it('turns one selection into another, one answer after the other, and ends the question', () => {
  const asked = choice(['A', 'B', 'C', 'D', '✔ Done selecting'], ['A', 'B']);
  const { first, series } = answersFor({ id: 'q', sessionID: 's', questions: [asked] }, ['B', 'C', 'D', 'C']);
  const given = [first];
  for (let left = series; left !== null;) {
    const next = nextAnswer(left, { questions: [asked] });
    given.push(next.answer);
    ({ left } = next);
  }
  expect(given).toEqual(['A', 'C', 'D', '✔ Done selecting']);
  // The conversation tells what was picked; what another device has answered stays.
  expect(wholeAnswer(series, { requestId: 'q', answer: 'A' })).toEqual(['B', 'C', 'D', 'C']);
  expect(wholeAnswer(series, { requestId: 'q', answer: 'B' })).toBe('B');
  expect(answersFor({ id: 'q', sessionID: 's', questions: [asked] }, ['B', 'A'])).toEqual({ first: '✔ Done selecting', series: null });
  expect(answersFor({ id: 'q', sessionID: 's', questions: [choice(['A'])] }, []).first).toBe('✔ Done selecting');
});

it.each([
  ['done selecting', true],
  ['✔✔  DONE SELECTING', true],
  ['✔ Done ſelecting', true],
  ['✔Done selecting', false],
  ['1 Done selecting', false],
  ['Done selecting now', false],
  ['Done  selecting', false],
])('finds the option that ends a question: %s', (label, ends) => {
  expect(askDoneOption(choice(['A', label]))).toBe(ends ? label : undefined);
  expect(askDoneOption({ ...choice(['A', label]), doneOption: 'A' })).toBe('A');
});

it('reads how far a question has come, and nothing that breaks a rule', () => {
  const sound = { sessionId: 's', toolCallId: 't', questionId: 'q', title: 'Which?', selectedOptions: ['A'], revision: 1 };
  expect(decodeAskSelectionState(JSON.stringify(sound))).toEqual(sound);
  const many = Array.from({ length: 129 }, (_, at) => `${at}`);
  for (const fault of [{ extra: 1 }, { revision: 0 }, { title: '' }, { selectedOptions: ['A', 'A'] }, { selectedOptions: many }])
    expect(decodeAskSelectionState(JSON.stringify({ ...sound, ...fault }))).toBeNull();
  for (const text of [undefined, '{', '[]', JSON.stringify({ ...sound, title: ' '.repeat(40_000) })])
    expect(decodeAskSelectionState(text)).toBeNull();
});
