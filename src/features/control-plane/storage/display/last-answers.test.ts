import { expect, it } from 'vitest';
import { createLastAnswers } from './last-answers';

it('has the newest answers for their owner, and nothing that arrives for a former one', () => {
  const answers = createLastAnswers(2);
  answers.bindOwner('晓禾');
  const late = answers.keeper('letters');
  for (const name of ['a', 'b', 'a', 'c']) answers.keeper(name)(name);
  expect(['a', 'b', 'c'].map(answers.get)).toEqual(['a', undefined, 'c']);
  answers.bindOwner('Mara');
  late('for 晓禾');
  expect(['a', 'letters'].map(answers.get)).toEqual([undefined, undefined]);
});
