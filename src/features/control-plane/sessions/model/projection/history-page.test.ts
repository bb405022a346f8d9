import { describe, expect, it } from 'vitest';
import { applyEnvelope } from './apply-envelope';
import { applyHistoryPage, applyHistoryPrepend } from './history-page';
import { addOptimisticUser } from './optimistic-user';
import { mergeHistoryPages } from './session-page';
import { createLiveProjection, createProjectorState, type SessionProjection } from './session-projection';

const NOW = 5000;
const message = (id: string, createdAt: number, text = id, role = 'assistant') => ({
  id,
  sessionId: 's',
  role,
  createdAt,
  parts: [{ id: 'p', kind: 'text', text }],
});
const order = ({ timeline }: SessionProjection) => timeline.map(({ id }) => id);
const hear = (state: SessionProjection, type: string, data: object, ts = 1) =>
  applyEnvelope(state, { type, sessionId: 's', data, ts }, NOW);

const view = (revision: number, busy: boolean, ...messages: readonly { id: string }[]) => ({
  version: 1,
  boot: 'b',
  epoch: 'e',
  kind: 'snapshot',
  receipts: {},
  queue: [],
  revision,
  busy,
  items: messages.map((entry, ordinal) => ({ ordinal, contentVersion: 1, streaming: false, message: entry })),
});

describe('what the phone missed while it was away', () => {
  const running = { subagentId: 'sub', parentToolCallId: 'run', status: 'running' };
  const asking = { toolCallId: 'ask', messageId: 'a', tool: 'ask', status: 'running' };
  const begun = [
    ['tool.start', { toolCallId: 'run', messageId: 'a', tool: 'bash', status: 'running' }],
    ['tool.start', asking],
    ['subagent.start', running],
    ['question.requested', { requestId: 'q', kind: 'ask', toolCallId: 'ask', questions: [] }],
    ['permission.requested', { requestId: 'p', tool: 'bash' }],
  ] as const;
  const before = begun.reduce<SessionProjection>(
    (state, [type, data]) => hear(state, type, data),
    applyHistoryPage(createLiveProjection(), { messages: [], view: view(1, true, message('a', 1)) }, NOW),
  );
  const read = (status: string, busy: boolean, fields: object = {}) =>
    applyHistoryPage(
      before,
      {
        tools: [
          { toolCallId: 'run', messageId: 'a', tool: 'bash', status, ...fields },
          { ...asking, status, ...fields },
        ],
        subagents: [{ subagentId: 'sub', status: status === 'running' ? status : 'done' }],
        view: view(2, busy, message('a', 1)),
      },
      NOW,
    );
  const stateOf = ({ tools, subagents, pendingInteractions }: SessionProjection) => [
    ...[...tools.values(), ...subagents.values()].map(({ status }) => status),
    ...pendingInteractions.keys(),
  ];

  it.each<[string, SessionProjection, readonly string[]]>([
    ['nothing', read('running', true), ['running', 'running', 'running', 'q', 'p']],
    [
      'calls whose end the page does not know',
      read('success', true, { historyResultMissing: true }),
      ['running', 'running', 'done', 'q', 'p'],
    ],
    ['the end of the calls', read('success', true), ['success', 'success', 'done', 'p']],
    ['the end of the turn', read('success', false), ['success', 'success', 'done']],
    // What was read a moment ago is older than the end that the line has told.
    [
      'that a subagent runs, which has ended since',
      applyHistoryPage(
        hear(before, 'subagent.end', { subagentId: 'sub' }),
        { subagents: [running], view: view(2, true, message('a', 1)) },
        NOW,
      ),
      ['running', 'running', 'done', 'q', 'p'],
    ],
  ])('%s', (_name, after, state) => {
    expect(stateOf(after)).toEqual(state);
  });

  it('how far a running subagent has come, unless the line has told more', () => {
    const half = { ...running, toolCount: 2, lastText: 'found 4' };
    const whole = { ...running, toolCount: 3, lastText: 'found 4, two of them fit' };
    const readIn = (state: SessionProjection, subagent: object) =>
      applyHistoryPage(state, { subagents: [subagent], view: view(2, true, message('a', 1)) }, NOW);
    const away = readIn(readIn(before, half), whole);
    expect(away.subagents.get('sub')).toMatchObject(whole);
    expect(readIn(away, half).subagents.get('sub')).toMatchObject(whole);
  });
});

it('shows once what the phone heard live and reads again, and nothing less', () => {
  const done = { customType: 'async-result', details: { jobs: [{ jobId: 'j' }] }, content: 'Background job j has completed.' };
  const live = [
    ['notice.message', { content: 'saved' }, 100],
    ['notice.message', { content: 'saved' }, 200],
    ['notice.message', done, 300],
    ['compaction.end', { fenn: { compactionId: 'c', tokensBefore: 9, tokensAfter: 4 } }, 400],
    ['session.error', { message: 'no' }, 90_000],
    ['notice.message', { content: 'saved' }, 90_300],
  ] as const;
  const failed = { ...message('a', 50), error: { message: 'no' } };
  const notices = [
    { id: 'x', ts: 110, content: 'saved' },
    { id: 'y', ts: 200, content: 'saved' },
    { id: 'z', ts: 300, ...done },
  ];
  const compactions = [{ id: 'c', ts: 400, tokensBefore: 9 }];
  for (const page of [
    { notices, compactions, view: view(1, false, failed) },
    { notices, compactions, messages: [failed] },
  ]) {
    const isLive = 'view' in page;
    const heard = live.reduce(
      (state, [type, data, ts]) => hear(state, type, data, ts),
      isLive ? createLiveProjection() : createProjectorState(),
    );
    const read = applyHistoryPage(heard, page, NOW);
    const shown = ['a', 'err_message_a', 'nt_x', 'nt_y', 'nt_z', 'cp_c', ...(isLive ? ['nt_6'] : [])];
    expect(order(read)).toEqual(shown);
    expect(read.markers.get('cp_c')).toMatchObject({ fromTokens: 9, toTokens: 4 });
    expect(order(applyHistoryPage(read, page, NOW))).toEqual(shown);
  }
});

it('shows once what was read before the line tells of it', () => {
  const notices = [{ id: 'x', ts: 100, content: 'saved' }];
  const pages = [notices, [...notices, { id: 'y', ts: 200, content: 'saved' }]].map((list, at) => ({
    notices: list,
    view: view(at + 1, false),
  }));
  const [first = {}, second = {}] = pages;
  const read = applyHistoryPage(createLiveProjection(), first, NOW);
  // The second notice says the same, and is another one.
  const [told, toldTwice] = [1, 2].map((count) =>
    Array.from({ length: count }, (_, at) => at).reduce(
      (state, at) => hear(state, 'notice.message', { content: 'saved' }, 105 + at * 100),
      read,
    ),
  ) as [SessionProjection, SessionProjection];
  expect([told, applyHistoryPage(told, first, NOW), toldTwice, applyHistoryPage(toldTwice, second, NOW)].map(order)).toEqual([
    ['nt_x'],
    ['nt_x'],
    ['nt_x', 'nt_1'],
    ['nt_x', 'nt_y'],
  ]);
});

it('leaves a session with a view alone when a page has none', () => {
  const viewed = applyHistoryPage(createLiveProjection(), { view: view(1, false, message('a', 1)) }, NOW);
  expect(applyHistoryPage(viewed, { messages: [message('b', 2)] }, NOW)).toBe(viewed);
});

it('replaces the messages of an old engine, but not what got further on the phone', () => {
  const streaming = hear(
    hear(createProjectorState(), 'message.start', message('a', 10, 'longer text')),
    'message.start',
    message('gone', 20),
  );
  const failed = hear(streaming, 'session.error', { message: 'no' }, 30);
  const sending = addOptimisticUser(failed, { localId: 'l', text: ' hi ', ts: 40 });
  const notices = [{ id: 'n', ts: 10, content: 'note' }];
  const read = applyHistoryPage(
    sending,
    { messages: [message('a', 10, 'longer'), message('u', 50, 'hi', 'user')], notices, nextCursor: 'more' },
    NOW,
    2,
  );
  expect(order(read)).toEqual(['a', 'nt_n', 'err_1', 'u']);
  expect([read.messages.get('a')?.parts[0]?.text, read.streaming.size, read.optimistic[0]?.boundMessageId]).toEqual([
    'longer text',
    0,
    'u',
  ]);
  expect([read.historyCursor, read.loadedHistoryPages]).toEqual(['more', 2]);
  // An error of a later turn does not take the place of the one that was kept.
  expect(order(hear(read, 'session.error', { message: 'again' }, 60))).toEqual(['a', 'nt_n', 'err_1', 'u', 'err_2']);
});

it('shows a piece of an answer once that was read before an old engine tells of it', () => {
  const start = hear(createProjectorState(), 'message.start', message('a', 1, '先把'));
  const tell = (state: SessionProjection, delta: string) => hear(state, 'message.delta', { messageId: 'a', partId: 'p', delta });
  const read = applyHistoryPage(tell(start, '灯笼'), { messages: [message('a', 1, '先把灯笼挂好，挂')], busy: true }, NOW);
  const told = ['挂好', '，挂', '挂', '好'].reduce(tell, read);
  expect(told.messages.get('a')?.parts[0]?.text).toBe('先把灯笼挂好，挂挂好');

  // The line broke off after the start, and begins anew behind what was read.
  expect(tell(read, '在门口').messages.get('a')?.parts[0]?.text).toBe('先把灯笼挂好，挂在门口');

  // The phone opens the session while the answer is being written: it has heard nothing of it so far.
  const opened = applyHistoryPage(createLiveProjection(), { messages: [message('a', 1, '先把灯笼挂好，挂')], busy: true }, NOW);
  const heard = [['挂好', '，挂', '挂', '好'], ['挂', '好，', '先把', '灯笼', '点亮'], ['！']].map((pieces) => pieces.reduce(tell, opened));
  expect(heard.map(({ messages }) => messages.get('a')?.parts[0]?.text)).toEqual([
    '先把灯笼挂好，挂挂好',
    '先把灯笼挂好，挂好，先把灯笼点亮',
    '先把灯笼挂好，挂！',
  ]);
});

it('adds older pages in front, and keeps the last hundred messages', () => {
  const newest = applyHistoryPage(createProjectorState(), { messages: [message('c', 3)], nextCursor: 'older' }, NOW);
  const older = applyHistoryPrepend(
    newest,
    { messages: [message('a', 1), message('b', 2), message('c', 3)], notices: [{ id: 'n', ts: 1, content: 'note' }] },
    NOW,
  );
  expect([order(older), older.historyCursor, older.loadedHistoryPages]).toEqual([['a', 'b', 'nt_n', 'c'], null, 2]);

  // What comes after an older page is not taken for a part of it, although the page is of a newer revision and does not say what it is.
  const recent = { ...view(1, false, message('b', 2)), items: view(1, false, message('a', 1), message('b', 2)).items.slice(1) };
  const viewed = applyHistoryPrepend(
    applyHistoryPage(createLiveProjection(), { view: recent }, NOW),
    { view: view(2, false, message('a', 1)) },
    NOW,
  );
  const said = { ordinal: 2, contentVersion: 1, streaming: false, message: message('c', 3) };
  expect(order(hear(viewed, 'session.view', { ...view(2, false), kind: 'change', prevRevision: 1, items: [said] }))).toEqual([
    'a',
    'b',
    'c',
  ]);

  const pages = [
    { messages: [message('a', 1)], view: view(1, false) },
    { messages: [message('b', 2)], busy: true },
  ] as const;
  expect(mergeHistoryPages(...pages)).toMatchObject({ messages: [{ id: 'a' }, { id: 'b' }], busy: true });
  expect(() => mergeHistoryPages({ view: view(1, false) }, { view: { ...view(1, false), epoch: 'e2' } })).toThrow(
    'session view epoch changed during pagination',
  );
});
