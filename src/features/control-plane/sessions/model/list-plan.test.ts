import { describe, expect, it } from 'vitest';
import { testConfig } from '../../../../../tests/domain-store';
import { mapSessionStatus, normalizeSessionList, takeList, takeRequests } from './list-plan';
import { previewAtOf, takePage } from './page-plan';
import { addOptimisticUser } from './projection/optimistic-user';
import { createLiveProjection, type SessionProjection } from './projection/session-projection';
import type { Conversation } from './state/conversation';

const config = { ...testConfig, deviceId: 'pc1', pcBaseUrl: 'http://studio:1', workspacePath: '/home/orvo' };
const at = Date.UTC(2027, 0, 1);
const read = { statuses: { running: { type: 'busy' } }, config, at };
const ofOld = (id: string, updated: number, title = '') => ({ id, title, directory: '', time: { created: 1, updated } });
const ofNew = (id: string, updatedAt: number) => ({
  id,
  title: id,
  workspace: '/srv/lantern',
  createdAt: 1,
  updatedAt,
  status: 'idle',
  messageCount: 1,
  model: { providerId: ' p ', modelId: 'm' },
  thinkingLevel: 'high',
  lastTerminal: { reason: 'error', at: 5 },
});
const change = (apply: ReturnType<typeof takeList>, conversations: readonly Conversation[], pins: readonly string[] = []) =>
  apply({ conversations } as never, { pinnedSessionIds: new Set(pins) }).conversations ?? conversations;

describe('a list of sessions', () => {
  it('becomes the rows, which keep what the list does not say', () => {
    const sessions = normalizeSessionList({
      sessions: [ofOld('old', at), ofNew('running', at + 1), ofOld('timeless', Number.MAX_SAFE_INTEGER, '无时')],
    });
    const rows = change(takeList(sessions, read), [], ['old']);
    expect(rows.map(({ id, status, updatedAt }) => [id, status, updatedAt])).toEqual([
      ['old', 'idle', '2027-01-01T00:00:00.000Z'],
      ['running', 'running', '2027-01-01T00:00:00.001Z'],
      ['timeless', 'idle', '2027-01-01T00:00:00.000Z'],
    ]);
    expect(rows[0]).toMatchObject({
      title: '未命名会话',
      directory: '/home/orvo',
      deviceId: 'pc1',
      preview: 'Working in orvo',
      unreadCount: 0,
    });
    expect(rows[1]).toMatchObject({ workspaceName: 'lantern', deviceName: 'studio PC 运行时', lastTerminalReason: 'error' });

    const known = rows.map((row) => ({ ...row, title: '取过名', preview: '说过话', deviceName: '旧名' }));
    const again = change(takeList(sessions, read), known, ['old']);
    expect(again.map(({ title, preview, deviceName }) => [title, preview, deviceName])).toEqual([
      ['取过名', '说过话', '旧名'],
      ['running', '说过话', '旧名'],
      ['无时', '说过话', '旧名'],
    ]);
    expect([again[0] === known[0], change(takeList(sessions, read), again, ['old']) === again, change(takeList([], read), again)]).toEqual([
      true,
      true,
      again,
    ]);
    expect(() => normalizeSessionList({ sessions: [{ id: 'x' }] })).toThrow('session_list_shape');
    expect(['retry', 'offline', 'constructor', undefined].map((type) => mapSessionStatus({ type }))).toEqual([
      'queued',
      'attention',
      'idle',
      'idle',
    ]);
  });

  it('says what its sessions ask, and nothing of others', () => {
    const request = (id: string, sessionID = 's', text = '') => ({ id, sessionID, text });
    const open = { s: [request('answered')], other: [request('o', 'other')] };
    const taken = takeRequests(open, new Set(['s', 'quiet']), [request('a'), request('a', 's', 'newer'), request('x', 'unlisted')]);
    expect(taken).toEqual({ s: [request('a', 's', 'newer')], other: open.other });
    expect(takeRequests(taken, new Set(['s']), [request('a', 's', 'newer')])).toBe(taken);
  });
});

describe('a page of messages', () => {
  const said = (text: string, createdAt: number, role = 'assistant') => ({ id: text, role, createdAt, parts: [{ kind: 'text', text }] });
  const rowAfter = (page: object | null, session?: SessionProjection, rows: readonly Conversation[] = []) =>
    change(
      takePage({ ...read, sessionId: 's', page: page as never }, () => session),
      rows,
    ).find(({ id }) => id === 's');

  it('tells what the row shows, and when it was said', () => {
    const bubbles = [
      { localId: '1', text: '到了吗', ts: at + 540_000 },
      { localId: '2', text: '还没到', ts: at + 660_000 },
    ].reduce<SessionProjection>(addOptimisticUser, createLiveProjection());
    const page = { messages: [said('到了吗', at, 'user'), said(' ', at + 1)] };
    expect(rowAfter(page)).toMatchObject({
      title: '远程会话',
      preview: '正在思考...',
      updatedAt: '2027-01-01T00:00:00.001Z',
      status: 'idle',
    });
    expect(rowAfter(page, bubbles)?.preview).toBe('还没到');
    expect(previewAtOf({ ...read, sessionId: 's', page: page as never }, bubbles)).toBe(at + 660_000);
    expect(rowAfter(null)).toMatchObject({ preview: '在 orvo 中工作', updatedAt: new Date(at).toISOString() });
    const known = { ...rowAfter(page), unreadCount: 3, updatedAt: '2026-01-01' } as Conversation;
    expect(rowAfter(null, undefined, [known])).toEqual({ ...known, unreadCount: 0 });
  });
});
