import { describe, expect, it } from 'vitest';
import {
  buildAllConversationRows,
  buildWorkspaceRows,
  collectGroups,
  computeOrderSnapshot,
  conversationDotState,
  withOlder,
  type SessionListRow,
} from './session-groups';
import type { Conversation } from './state/conversation';

const now = Date.UTC(2027, 0, 31);
const daysAgo = (days: number) => new Date(now - days * 86_400_000).toISOString();
const row = (id: string, directory: string, days = 0) => ({ id, directory, updatedAt: daysAgo(days) }) as Conversation;
const textOf = (shown: SessionListRow) => {
  if (shown.kind === 'session') return shown.conversation.id;
  if (shown.kind === 'workspace') return `${shown.path} ${shown.count}${shown.folded ? ' folded' : ''}`;
  if (shown.kind === 'group-more') return `+${shown.hidden}`;
  return `hidden ${shown.hiddenGroups}/${shown.hiddenSessions}`;
};

describe('the grouped conversation list', () => {
  const workspaces = { recents: ['/empty'], current: '/now', hostPlatform: 'darwin' };
  const conversations = [
    ...Array.from({ length: 12 }, (_, at) => row(`s${at}`, '/busy', at / 100)),
    row('pin', '/busy', 1),
    row('tired', '/tired', 4),
    row('open', '/open', 4),
    row('stray', '', 15),
    row('ancient', '/ancient', 16),
    row('gone', '/gone'),
  ];
  const meta = { '/open/': { folded: false }, '/gone': { removed: true }, '/first': { pinned: 2 } };
  const groups = collectGroups({ ...workspaces, conversations, meta });
  const snapshot = computeOrderSnapshot(groups, now);
  const pins = new Set(['pin']);
  const show = (list = groups, options: object = {}) =>
    buildWorkspaceRows({ groups: list, snapshot, pins, expandedGroups: new Set(), ...options }).map(textOf);

  it('folds what rests, hides what is forgotten and shows ten of each group', () => {
    const first = ['pin', ...Array.from({ length: 9 }, (_, at) => `s${at}`)];
    const rest = ['/open 1', 'open', '/tired 1 folded', '/now 0', 'hidden 1/1'];
    expect(show()).toEqual(['/busy 13', ...first, '+3', ...rest]);
    const all = show(groups, { expandedGroups: new Set(['/busy']), showHidden: true });
    expect([all.slice(11, 15), all.at(-2), all.at(-1)]).toEqual([['s9', 's10', 's11', '+0'], '/now 0', 'hidden 1/1']);
    expect(all).toContain('/ancient 1 folded');
    // One that was taken off the list is there while one works in it.
    expect(show(collectGroups({ ...workspaces, conversations, meta, current: '/gone' }))).toContain('/gone 1');
  });

  it('keeps its order while it is open, with what is new above it', () => {
    const moved = [
      row('new', '/busy'),
      row('s5', '/busy', -1),
      row('late', '/late'),
      ...conversations.filter(({ id }) => id !== 's5' && id !== 's0'),
    ];
    const after = collectGroups({ ...workspaces, conversations: moved, meta });
    expect(show(after).slice(0, 8)).toEqual(['/busy 13', 'pin', 'new', 's1', 's2', 's3', 's4', 's5']);
    expect(show(collectGroups({ ...workspaces, conversations, meta, current: '/busy/' }))[0]).toBe('/busy/ 13');
    const flat = buildAllConversationRows({ conversations: moved, snapshot, pins });
    expect(flat.slice(0, 5).map(textOf)).toEqual(['pin', 'late', 'new', 'gone', 's1']);
    expect(flat.slice(-2).map(textOf)).toEqual(['stray', 'ancient']);
    expect(flat[1]).toMatchObject({ showWorkspaceTag: true, workspaceName: 'late' });
  });

  it('shows below it what is loaded later', () => {
    const list = [...conversations, row('s12', '/busy', 17), row('older', '/older', 17), row('new', '/new')];
    const after = collectGroups({ ...workspaces, conversations: list, meta });
    const longer = withOlder(snapshot, after);
    const options = { expandedGroups: new Set(['/busy']), showHidden: true };
    const rows = buildWorkspaceRows({ groups: after, snapshot: longer, pins, ...options }).map(textOf);
    expect([rows.slice(13, 16), rows.slice(-3)]).toEqual([
      ['s11', 's12', '+0'],
      ['/now 0', '/older 1 folded', 'hidden 2/2'],
    ]);
    expect(longer.allConversations).toEqual([...snapshot.allConversations, 'older', 's12']);
    expect(withOlder(longer, after)).toBe(longer);

    const empty = computeOrderSnapshot(collectGroups({ ...workspaces, conversations: [], meta }), now);
    expect(withOlder(empty, groups)).toEqual(snapshot);
  });

  it('takes a conversation without a workspace for none of the root', () => {
    const list = [row('stray', ''), row('top', '/')];
    const found = collectGroups({ ...workspaces, conversations: list, meta: {} });
    expect(found.slice(0, 2).map(({ path, conversations: rows }) => [path, rows.length])).toEqual([
      ['', 1],
      ['/', 1],
    ]);
  });

  it('joins the spellings of one path as the computer does', () => {
    const paths = ['C:\\Work\\', 'c:/work'].map((path) => row(path, path));
    const count = (hostPlatform: string | undefined) =>
      collectGroups({ conversations: paths, recents: [], current: '', meta: {}, hostPlatform }).length;
    expect(['win32', undefined, 'linux'].map(count)).toEqual([1, 1, 2]);
  });

  it.each([
    ['ask', { status: 'running' }, 1],
    ['running', { status: 'queued', lastTerminalReason: 'error' }, 0],
    ['error', { status: 'idle', lastTerminalReason: 'error' }, 0],
    ['unread', { status: 'idle', lastTerminalReason: 'completed' }, 0],
    ['read', { status: 'idle', lastTerminalReason: 'aborted' }, 0],
  ])('%s', (dot, fields, pending) => {
    expect(conversationDotState({ ...row('s', '/'), ...(fields as Partial<Conversation>) }, pending, now - 1)).toBe(dot);
  });
});
