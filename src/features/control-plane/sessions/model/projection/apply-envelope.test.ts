import { describe, expect, it } from 'vitest';
import { projectChatRows } from '../rows/project-chat-rows';
import { EMPTY_ROW_CACHE } from '../rows/row-cache';
import { applyEnvelope } from './apply-envelope';
import { addOptimisticUser, bindOptimisticUser } from './optimistic-user';
import { createLiveProjection, createProjectorState, type SessionProjection } from './session-projection';

type Event = readonly [type: string, data: object, ts?: number];

const play = (projection: SessionProjection, ...events: readonly Event[]) =>
  events.reduce((state, [type, data, ts = 1000]) => applyEnvelope(state, { type, sessionId: 's', data, ts }, 5000), projection);
const start = createProjectorState();

const said = (id: string, role: string, createdAt: number, fields: object = {}) => ({
  id,
  sessionId: 's',
  role,
  createdAt,
  parts: [{ id: 'p', kind: 'text', text: id }],
  ...fields,
});
/** A piece of a streamed text. */
const piece = (delta: string): Event => ['message.delta', { messageId: 'a', partId: 'p', partType: 'text', delta }];
const order = ({ timeline }: SessionProjection) => timeline.map(({ id }) => id);
const markersOf = ({ markers }: SessionProjection) => [...markers.values()];

it('takes messages and queue of a live session from its view alone', () => {
  const live = createLiveProjection();
  const events: readonly Event[] = [
    ['message.start', said('a', 'assistant', 1)],
    piece('x'),
    ['queue.updated', { steering: 1 }],
    ['session.status', { status: 'busy' }],
    ['unheard', {}],
  ];
  for (const event of events) expect(play(live, event)).toBe(live);
  expect(play(live, ['tool.start', { toolCallId: 't', status: 'running' }]).tools.size).toBe(1);
  const team = play(live, ['subagents.snapshot', { subagents: [{ subagentId: 'a' }], busy: true, queue: { steering: 1 } }]);
  expect([team.subagents.size, team.busy, team.queue.steering]).toEqual([1, false, 0]);
});

describe('the view of a session', () => {
  const item = (ordinal: number, id: string, fields: object = {}) => ({
    ordinal,
    contentVersion: 1,
    streaming: false,
    message: said(id, 'assistant', ordinal, fields),
  });
  const view = (revision: number, items: readonly object[], fields: object = {}): Event => [
    'session.view',
    { version: 1, boot: 'b', epoch: 'e', kind: 'change', prevRevision: revision - 1, revision, items, ...fields },
  ];
  const opened = play(createLiveProjection(), view(1, [item(0, 'a')], { kind: 'snapshot' }));
  const rowIds = (projection: SessionProjection) => projectChatRows(projection, EMPTY_ROW_CACHE).rows.map(({ id }) => id);

  it('keeps the row of an answer, however often that goes on under a new id', () => {
    const renamed = play(
      opened,
      view(2, [item(0, 'b', { previousMessageId: 'a' })]),
      view(3, [item(0, 'c', { previousMessageId: 'b' })]),
      view(4, [item(0, 'd', { previousMessageId: 'c' })]),
    );
    expect([order(renamed), rowIds(renamed)]).toEqual([['d'], rowIds(opened)]);
  });

  it('shows a prompt once that has entered the conversation and is still in the queue', () => {
    const queue = ['u', 'v', 'v'].map((messageId) => ({ messageId, text: messageId, timestamp: 1, queue: 'steer' }));
    const prompted = play(opened, view(2, [{ ...item(1, 'u'), message: said('u', 'user', 1) }], { queue }));
    expect(rowIds(prompted)).toEqual([...rowIds(opened), 'u_u', 'h_v']);
  });

  it('takes values of any depth', () => {
    const nested = () => JSON.parse(`${'['.repeat(20_000)}${']'.repeat(20_000)}`) as unknown;
    const deep = () => [item(0, 'a', { parts: [{ id: 'p', kind: 'fallback', label: 'x', data: nested() }] })];
    const heard = play(opened, view(2, deep()), view(3, deep()), view(9, deep()));
    expect([heard.canonicalView?.revision, heard.canonicalView?.needsSync]).toEqual([3, true]);
  });
});

describe('an old engine', () => {
  it('streams text that a late listener has in part already', () => {
    const joined = play(start, ['message.start', said('a', 'assistant', 1, { parts: [{ id: 'p', kind: 'text', text: 'one two six' }] })]);
    const heard = play(joined, ...['one', ' two', ' six', '!', 'one'].map((delta) => piece(delta)));
    expect(heard.messages.get('a')?.parts[0]?.text).toBe('one two six!');
  });

  it('goes on with an answer under a new id, in its place and with its calls', () => {
    const begun = play(
      start,
      ['message.start', said('a', 'assistant', 10)],
      ['tool.start', { toolCallId: 't', messageId: 'a', status: 'running' }],
      ['message.start', said('u', 'user', 20)],
    );
    const usage = { inputTokens: 1, outputTokens: 60 };
    const ended = play(begun, piece('x'), ['message.end', said('b', 'assistant', 10, { previousMessageId: 'a', usage }), 4000]);
    expect([order(ended), ended.tools.get('t')?.messageId, ended.streaming.size]).toEqual([['b', 'u'], 'b', 0]);
    expect(ended.speedSample).toEqual({ messageId: 'b', outputTokens: 60, windowMs: 3000, tokensPerMin: 1200 });
  });

  it('moves prompts that leave the queue to where the conversation is now', () => {
    const queued = ['q1', 'q2', 'q3'].map((id, at): Event => ['message.start', said(id, 'user', at, { queued: true })]);
    const state = play(start, ...queued, ['message.start', said('a', 'assistant', 9)], ['queue.updated', { followUp: 1 }]);
    expect([order(state), state.messages.get('q3')?.queued]).toEqual([['q3', 'a', 'q1', 'q2'], true]);
    const lost = play(state, ['queue.lost', { messageIds: ['q3', 'q4'] }]);
    expect(markersOf(lost)).toMatchObject([{ kind: 'error', text: '2 条排队消息未送达（进程中断），请重发' }]);
  });

  it('closes what still runs when a turn ends', () => {
    const running = play(
      start,
      ['session.status', { status: 'busy', turnStartedAt: 100 }],
      ['session.activity', { intent: 'old' }, 50],
      ['tool.start', { toolCallId: 't', status: 'running' }],
    );
    expect([running.activityIntent, running.turnStartedAt]).toEqual([null, 100]);
    const idle = play(running, ['session.status', { status: 'idle' }]);
    expect([idle.busy, idle.turnStartedAt, idle.tools.get('t')]).toMatchObject([
      false,
      null,
      { status: 'error', error: '会话终止时工具未到终态' },
    ]);
  });

  it('puts the message of a prompt where its bubble was', () => {
    const bubble = addOptimisticUser(play(start, ['message.start', said('a', 'assistant', 50)]), { localId: 'l', text: 'hi', ts: 10 });
    const bound = bindOptimisticUser(bubble, 'l', 'u');
    const arrived = play(bound, ['message.start', said('u', 'user', 99)]);
    expect([order(bound), order(arrived)]).toEqual([
      ['opt_l', 'a'],
      ['u', 'a'],
    ]);
    // Another device has taken it back: nothing of it shows again.
    const takenBack = play(arrived, ['message.removed', { messageId: 'u' }]);
    expect([order(takenBack), takenBack.optimistic]).toEqual([['a'], []]);
  });
});

it('reports one error for each turn, and each in its own turn', () => {
  const error = (message: string): Event => ['session.error', { message }];
  const first = play(start, ['message.start', said('u1', 'user', 1)], error('one'), error('two'));
  const second = play(first, ['message.start', said('u2', 'user', 2000)], error('three'));
  expect(
    order(second)
      .map((id) => second.markers.get(id))
      .map((marker) => (marker?.kind === 'error' ? marker.text : '-')),
  ).toEqual(['-', 'two', '-', 'three']);
});

it.each([5, 1_000_000])(
  'puts an error that does not say when it happened where the conversation is, though the phone’s time is %i',
  (now) => {
    const tell = (state: SessionProjection, type: string, data: object) => applyEnvelope(state, { type, sessionId: 's', data }, now);
    const failed = tell(play(start, ['message.start', said('a', 'user', 1000)]), 'session.error', { message: 'one' });
    expect(order(tell(failed, 'message.start', said('b', 'user', 2000)))).toEqual(['a', 'err_1', 'b']);
  },
);

it('never starts a question again that has ended, nor one of another session', () => {
  const ask = { toolCallId: 't', messageId: 'a', tool: 'ask', status: 'running' };
  const early = play(start, ['tool.end', { toolCallId: 't', status: 'success' }]);
  expect(play(early, ['tool.start', ask])).toBe(early);
  const foreign = play(start, ['message.start', said('a', 'assistant', 1, { sessionId: 'other' })], ['tool.start', ask]);
  expect(play(foreign, ['tool.end', { toolCallId: 't', status: 'success' }])).toBe(foreign);
});

it('shows the answer to a question once', () => {
  const questions = [{ id: 'q', question: 'Which?', options: [{ label: 'A' }, { label: 'B' }], multi: true }];
  const asked: Event = ['question.requested', { requestId: 'r \ud800', kind: 'ask', questions, toolCallId: 't' }];
  const answered: Event = [
    'question.resolved',
    { requestId: 'r \ud800', toolCallId: 't', answer: { answers: [{ id: 'q', selectedOptions: ['A', 'B'] }] } },
  ];
  const byItself = play(start, asked, answered);
  expect(markersOf(byItself)).toEqual([
    { id: 'q_dialog_s_r%20%EF%BF%BD', ts: 1000, kind: 'question', question: 'Which?', answered: true, answerPreview: 'A、B' },
  ]);
  expect(play(byItself, asked, answered)).toBe(byItself);
  const byCall = play(
    start,
    ['tool.start', { toolCallId: 't', messageId: 'a', tool: 'ask', status: 'running', args: { questions } }],
    asked,
    answered,
  );
  expect([markersOf(byCall), byCall.pendingInteractions.size]).toEqual([[], 0]);
});

it.each([
  ['all that is picked, one choice after the other', ['A', 'C', 'B', 'A', '✔ Done selecting'], 'C、B'],
  ['that nothing was picked', ['✔ Done selecting'], undefined],
])('says in one row %s', (_, answers, answerPreview) => {
  const picked = new Set<string>();
  const events = answers.flatMap((answer, at): readonly Event[] => {
    const selectedOptions = [...picked];
    if (!picked.delete(answer)) picked.add(answer);
    const title = selectedOptions.length === 0 ? 'Which?' : `(${selectedOptions.length} selected) Which?`;
    return [
      ['question.requested', { requestId: `r${at}`, kind: 'select', multi: true, title, selectedOptions }],
      ['question.resolved', { requestId: `r${at}`, answer }],
    ];
  });
  expect(markersOf(play(start, ...events))).toEqual([
    { id: 'q_dialog_s_r0', ts: 1000, kind: 'question', question: 'Which?', answered: true, ...(answerPreview && { answerPreview }) },
  ]);
});

it('notes changes of the configuration once, and compactions when they are confirmed', () => {
  const change = { id: 'mm_1', ts: 900, kind: 'model', value: 'dedide/tide', source: 'session-ui', thinkingLevel: 'high' };
  const state = play(
    start,
    ['notice.message', { content: '模型：tide' }],
    ['meta.change', { kind: 'mode', value: 'plan' }],
    ['meta.change', change],
    ['compaction.end', {}, 20_000],
    ['compaction.end', { fenn: { compactionId: 'c', tokensBefore: 9 } }, 30_000],
  );
  expect(markersOf(state).map(({ id, ...marker }) => [id, 'text' in marker ? marker.text : marker.kind])).toEqual([
    ['nt_1', '模型：tide'],
    ['mt_mt_2', 'mode：plan'],
    ['mt_mm_1', '模型 → Orvo AI/tide · 推理档 → high'],
    ['cp_c', 'compact'],
  ]);
  expect(order(state)).toEqual(['nt_1', 'mt_mt_2', 'mt_mm_1', 'cp_c']);
});
