import { expect, it } from 'vitest';
import { decodeAskFormRpcQuestions, decodeAskFormRpcResults, encodeAskFormRpcAnswer, encodeAskFormRpcQuestions } from './ask-form-rpc';

const token = 'list-0001';
const city = {
  id: 'city',
  name: 'city',
  question: '发到哪里？',
  form: 1,
  control: 'checkbox',
  multi: true,
  options: [
    { label: '上海', value: 'sh' },
    { label: '杭州', value: 'hz' },
  ],
} as const;
const note = { id: 'note', name: 'note', question: '备注', form: 1, control: 'text', options: [] } as const;
const sent = encodeAskFormRpcQuestions([city, note], token, 0);

it('brings questions and answers through as they were', () => {
  expect(sent.map(({ multi, rpcForm }) => [multi, rpcForm])).toEqual([
    [true, { version: 1, token, timeout: 0, multi: true }],
    [true, { version: 1, token, timeout: 0 }],
  ]);
  expect(decodeAskFormRpcQuestions(sent)).toEqual({ questions: [city, note], transport: sent, token, timeout: 0 });
  const answers = [
    { id: 'city', selectedOptions: ['sh', 'hz'] },
    { id: 'note', selectedOptions: [], customInput: '周二到' },
  ];
  const { answers: carried } = encodeAskFormRpcAnswer(sent, { answers });
  expect(carried).toEqual([
    { id: 'city', selectedOptions: ['上海', '杭州'], customInput: 'orvo-rpc-form-v1:list-0001:{"id":"city","timedOut":false}' },
    {
      id: 'note',
      selectedOptions: [],
      customInput: 'orvo-rpc-form-v1:list-0001:{"id":"note","customInput":"周二到","timedOut":false}',
    },
  ]);
  expect(decodeAskFormRpcResults(sent, carried)).toEqual(answers);
  const late = encodeAskFormRpcAnswer(sent, { answers, timedOut: true }).answers;
  expect(decodeAskFormRpcResults(sent, late).map(({ timedOut }) => timedOut)).toEqual([true, true]);
});

it('knows no list that another token, time or kind of question is in', () => {
  const [first, second] = sent;
  const other = (rpcForm: object) => [first, { ...second, rpcForm: { ...second?.rpcForm, ...rpcForm } }];
  const lists = [[], [first, note], other({ token: 'list-0002' }), other({ timeout: 5 }), other({ timeout: -1 }), other({ version: 2 })];
  for (const list of lists) expect(decodeAskFormRpcQuestions(list)).toBeUndefined();
  for (const [name, timeout] of [['1234567'], ['a'.repeat(129)], ['under_score'], [token, -1]] as const)
    expect(() => encodeAskFormRpcQuestions([note], name, timeout)).toThrow('Invalid form RPC transport');
  expect(() => encodeAskFormRpcAnswer(sent, { answers: [] })).toThrow('Invalid form RPC answer');
});

const free = (envelope: unknown) => `orvo-rpc-form-v1:${token}:${typeof envelope === 'string' ? envelope : JSON.stringify(envelope)}`;
const good = { id: 'note', timedOut: false };

it.each<[string, unknown]>([
  ['results', null],
  ['results', { id: 'note', customInput: free(good) }],
  ['result identity', { id: 'city', selectedOptions: [], customInput: free(good) }],
  ['result identity', { id: 'note', selectedOptions: [], customInput: 'orvo-rpc-form-v1:list-0002:{}' }],
  ['result envelope', { id: 'note', selectedOptions: [], customInput: free('{') }],
  ['result payload', { id: 'note', selectedOptions: [], customInput: free({ id: 'note' }) }],
  ['result payload', { id: 'note', selectedOptions: [], customInput: free('null') }],
  ['custom input', { id: 'note', selectedOptions: [], customInput: free({ ...good, customInput: 7 }) }],
  ['selected option', { id: 'note', selectedOptions: ['别的'], customInput: free(good) }],
])('refuses a result for its %s', (fault, result) => {
  const single = encodeAskFormRpcQuestions([note], token);
  expect(() => decodeAskFormRpcResults(single, [result])).toThrow(`Invalid form RPC ${fault}`);
});
