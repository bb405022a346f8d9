import { describe, expect, it } from 'vitest';
import { applyEnvelope } from './projection/apply-envelope';
import { applyHistoryPage } from './projection/history-page';
import { addOptimisticUser } from './projection/optimistic-user';
import { createLiveProjection, createProjectorState, type SessionProjection } from './projection/session-projection';
import { projectChatRows } from './rows/project-chat-rows';
import { EMPTY_ROW_CACHE } from './rows/row-cache';
import { cachedSession, hasReceivedProjection, seedCachedSession } from './saved-page';

const NOW = 10_000;
const message = (id: string, createdAt: number, role = 'assistant') => ({
  id,
  sessionId: 's',
  role,
  createdAt,
  parts: [
    { id: 'p', kind: 'text', text: id },
    { id: 'c', kind: 'tool', toolCallId: `call-${id}` },
  ],
});
const page = {
  messages: [message('a', 1, 'user'), message('b', 3)],
  tools: [{ toolCallId: 'call-b', messageId: 'b', tool: 'bash', status: 'running' }],
  subagents: [{ subagentId: 'sub', parentToolCallId: 'call-b', status: 'running' }],
  notices: [{ id: 'n', ts: 2, content: '已连接' }],
  compactions: [{ id: 'c', ts: 2, tokensBefore: 9 }],
  branchSummaries: [{ id: 'x', ts: 2, summary: '另一条路' }],
  nextCursor: 'older',
  busy: true,
  turnStartedAt: 2,
};
const view = {
  version: 1,
  kind: 'snapshot',
  boot: 'b1',
  epoch: 'e',
  revision: 4,
  busy: true,
  turnStartedAt: 2,
  queue: [],
  receipts: {},
  items: page.messages.map((entry, ordinal) => ({ ordinal, contentVersion: 1, streaming: ordinal === 1, message: entry })),
};
const rowsOf = (projection: SessionProjection) => projectChatRows(projection, EMPTY_ROW_CACHE).rows.map(({ kind, id }) => `${kind} ${id}`);

describe('a session that was saved', () => {
  it.each([
    ['with a view', { ...page, view }],
    ['of an older computer', page],
  ])('%s comes back as it was, and at rest', (_, received) => {
    const hear = (state: SessionProjection, type: string, data: object) => applyEnvelope(state, { type, sessionId: 's', data, ts: 5 }, NOW);
    const before = hear(applyHistoryPage(createLiveProjection(), received, NOW, 2), 'permission.resolved', {
      requestId: 'p',
      decision: 'allow',
    });
    const saved: unknown = JSON.parse(JSON.stringify(cachedSession(before, { thinkingLevel: 'high' })));
    const bubble = addOptimisticUser(createLiveProjection(), { localId: 'l', text: '还有', ts: 6 });
    const after = seedCachedSession(bubble, saved, NOW);
    if (after === null) throw new Error('not seeded');
    expect(rowsOf({ ...after, optimistic: [] })).toEqual(rowsOf(before));
    expect(after).toMatchObject({
      busy: false,
      turnStartedAt: null,
      loadedHistoryPages: 2,
      historyCursor: 'older',
      optimistic: [{ text: '还有' }],
    });
    expect([after.streaming.size, after.tools.get('call-b')?.status, after.subagents.get('sub')?.status]).toEqual([0, 'success', 'parked']);
    // What the computer says next counts, also when it was restarted meanwhile.
    const restarted = { ...received, ...('view' in received ? { view: { ...view, boot: 'b2', revision: 1 } } : {}) };
    const next = applyHistoryPage(after, restarted, NOW);
    expect([next.busy, next.tools.get('call-b')?.status, next.canonicalView?.needsSync ?? false]).toEqual([true, 'running', false]);
  });

  it('has a row for what only a newer version of the app knows', () => {
    const { presentation, ...rest } = cachedSession(applyHistoryPage(createProjectorState(), page, NOW), {});
    const markers = [...presentation.markers, { id: 'new', ts: 4, kind: 'of tomorrow' }];
    const after = seedCachedSession(undefined, { ...rest, presentation: { ...presentation, markers } }, NOW);
    expect(after && rowsOf(after)).toContain('of tomorrow new');
  });

  it('gives way to whatever the computer has said', () => {
    const saved = cachedSession(applyHistoryPage(createProjectorState(), page, NOW), {});
    const live = createLiveProjection();
    const heard: readonly Partial<SessionProjection>[] = [
      { loadedHistoryPages: 1 },
      { activityIntent: '读文件' },
      { compacting: true },
      { tools: new Map([['c', { toolCallId: 'c' }]]) },
    ];
    for (const part of heard) expect(seedCachedSession({ ...live, ...part }, saved, NOW)).toBeNull();
    expect([hasReceivedProjection(live), seedCachedSession(live, { page: [] }, NOW)]).toEqual([false, null]);
    const counted = [0, 50, 120].map((length) => {
      const messages = Array.from({ length }, (__, at) => message(`m${at}`, at));
      return seedCachedSession(undefined, { page: { messages } }, NOW)?.loadedHistoryPages;
    });
    expect(counted).toEqual([1, 1, 3]);
  });
});
