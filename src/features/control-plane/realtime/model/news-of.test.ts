import { expect, it } from 'vitest';
import { createDomainStore } from '../../../../../tests/domain-store';
import { applyHistoryPage } from '../../sessions/model/projection/history-page';
import { createLiveProjection } from '../../sessions/model/projection/session-projection';
import type { Conversation } from '../../sessions/model/state/conversation';
import { type Known, newsOf } from './news-of';

const NOW = 1_800_000_000_000;
const row = { id: 's1', title: '旧', status: 'idle', preview: '-', updatedAt: '2027-01-01T00:00:00.000Z' } as Conversation;
const view = { version: 1, boot: 'b', epoch: 'e', kind: 'snapshot', revision: 1, receipts: {}, queue: [] };
const question = (header: string, fields: object = {}) => ({
  requestId: 'q1',
  sessionId: 's1',
  questions: [{ header, question: header }],
  ...fields,
});

async function start(projection = createLiveProjection()) {
  const store = createDomainStore({ conversations: [row], activeSessionId: 's1' });
  const { conversations, interaction, sessions } = store.domains;
  sessions.storeProjection('s1', projection);
  const known: Known = {
    now: NOW,
    boot: 'b',
    activeSessionId: 's1',
    config: { deviceId: 'pc', pcBaseUrl: 'https://desk.test', workspacePath: '/home/ann/lantern' },
    readProjection: sessions.readProjection,
    previewTime: sessions.previewTime,
    floor: (id) => (id === 's1' ? { owner: 'o', streamScope: 's', readScope: 'r', boot: 'b', modelSeq: 5 } : undefined),
    receiptFact: () => undefined,
    wasAnswered: (id) => id === 'answered',
    series: {
      sessionId: 's1',
      askIdentity: { toolCallId: 't' },
      queue: ['B'],
      doneLabel: 'Done',
      begun: { requestId: 'q', answer: 'A', picked: ['A'] },
    },
  };
  return {
    /** What the event changes on screen, and what is to be done about it. */
    async hear(type: string, data: object, sessionId = 's1', seq = 9) {
      const {
        conversations: change,
        interaction: asked,
        session,
        workspace,
        ...told
      } = newsOf({ type, sessionId, data, seq, ts: NOW }, known);
      if (change !== undefined) await store.submit(conversations.update(change));
      if (asked !== undefined) await store.submit(interaction.update(asked));
      return { rows: store.read().conversations, open: store.read().pendingQuestionsByConversation, session, workspace, told };
    },
  };
}

it.each<[string, object, Partial<Conversation>]>([
  ['session.title', { title: ' 新 ' }, { title: '新' }],
  [
    'session.updated',
    // No date can say this time.
    { title: '新', workspace: '/a/b', status: 'busy', updatedAt: 1e18 },
    { title: '新', directory: '/a/b', workspaceName: 'b', status: 'running' },
  ],
  ['session.error', {}, { status: 'attention', preview: '会话错误' }],
  ['mobile.sync.invalidated', { preview: 'x'.repeat(200), busy: true }, { status: 'running', preview: `${'x'.repeat(119)}…` }],
  ['session.view', { ...view, busy: true }, { status: 'running' }],
  ['session.status', { status: 'busy' }, {}],
  ['message.end', { id: 'a', role: 'assistant', createdAt: NOW, parts: [{ kind: 'text', text: '好了' }] }, { preview: '好了' }],
])('%s shows in the list', async (type, data, patch) => {
  const { hear } = await start();
  expect((await hear(type, data)).rows).toEqual([{ ...row, ...patch }]);
});

it('leaves it to the view of a session to say whether it works', async () => {
  const { hear } = await start(applyHistoryPage(createLiveProjection(), { messages: [], view: { ...view, busy: false } }, NOW));
  expect((await hear('session.updated', { title: '新', status: 'busy' })).rows).toEqual([{ ...row, title: '新' }]);
});

it('adds a session that is new, and takes one out that is gone', async () => {
  const { hear } = await start();
  const { rows } = await hear('session.created', { id: 's2' });
  expect(rows[0]).toMatchObject({
    id: 's2',
    title: '未命名会话',
    preview: '在 lantern 中工作',
    deviceId: 'pc',
    workspaceName: 'lantern',
    unreadCount: 0,
  });
  const gone = await hear('session.deleted', { id: 's2' });
  expect([gone.rows, gone.session]).toEqual([[row], { kind: 'deleted', id: 's2' }]);
});

it('takes settings that are newer than the list that was read', async () => {
  const { hear } = await start();
  const updated = (seq: number) => hear('session.updated', { model: { providerId: 'p', modelId: 'm' }, thinkingLevel: 'high' }, 's1', seq);
  expect([(await updated(5)).session, (await updated(6)).session]).toEqual([
    { kind: 'settings', id: 's1', thinkingLevel: 'high' },
    { kind: 'settings', id: 's1', thinkingLevel: 'high', model: { providerId: 'p', modelId: 'm' } },
  ]);
  const changed = async (value: string) => (await hear('meta.change', { kind: 'model', value })).session;
  expect([await changed('p/m/n'), await changed('/m'), await changed('p/')]).toEqual([
    { kind: 'settings', id: 's1', model: { providerId: 'p', modelId: 'm/n' } },
    undefined,
    undefined,
  ]);
});

it('calls the user for a question and at the end of a turn, and not for what was answered', async () => {
  const { hear } = await start(applyHistoryPage(createLiveProjection(), { messages: [], view: { ...view, busy: true } }, NOW));
  const asked = await hear('question.requested', question('Which?'));
  expect([asked.told.tone, asked.open['s1']?.length]).toEqual(['question', 1]);
  const next = await hear('question.requested', question('(2 selected) Which?', { requestId: 'q2', askIdentity: { toolCallId: 't' } }));
  expect([next.told.nextQuestion?.id, next.told.tone, next.open['s1']?.length]).toEqual(['q2', undefined, 1]);
  expect((await hear('question.requested', question('Again?', { requestId: 'answered' }))).told).toEqual({});
  expect((await hear('tool.end', { toolCallId: 't' })).told).toMatchObject({ endsSeries: true });
  expect((await hear('question.resolved', { requestId: 'q1' })).open['s1']).toEqual([]);
  const ended = await hear('session.view', { ...view, kind: 'change', revision: 2, prevRevision: 1, busy: false });
  expect([ended.told.tone, ended.rows[0]?.status]).toEqual(['turn', 'idle']);
});

it('leaves a session alone that nobody has opened', async () => {
  const { hear } = await start();
  expect((await hear('tool.start', { toolCallId: 't' }, 's2')).session).toBeUndefined();
  expect((await hear('tool.start', { toolCallId: 't' }, 's1')).session).toMatchObject({ kind: 'heard', isText: false });
  expect((await hear('constructor', {}, 's1')).session).toBeUndefined();
});
