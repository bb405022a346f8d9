import { expect, it } from 'vitest';
import type { MobileMessagesReply } from '../../../../../../shared/agent-contract/mobile-sync/messages';
import { cacheWindowKey } from './cache-window-key';
import type { WindowRequest } from './cache-window-key';
import { materializeWindowReply } from './materialize-window-reply';
import type { CachedWindow } from './materialize-window-reply';

const aux = { statuses: {}, permissions: [], questions: [], workspace: {} };
const item = (id: string, ordinal: number, contentVersion = 1, previousMessageId?: string) => ({
  ordinal,
  contentVersion,
  streaming: false,
  message: { id, role: 'user', createdAt: ordinal, parts: [], ...(previousMessageId && { previousMessageId }) },
});
type Item = ReturnType<typeof item>;

const view = (more: object) => ({
  version: 1,
  kind: 'snapshot',
  boot: 'b',
  epoch: 'e',
  revision: 5,
  busy: false,
  queue: [],
  receipts: {},
  ...more,
});
/** A reply about the messages from 0 to 3. */
const reply = (more: object) => {
  const window = { from: 0, to: 3, total: 3, limit: 50, anchor: null };
  const base = {
    version: 1,
    owner: { boot: 'b', scope: 'all' },
    resource: 'messages',
    cut: { id: 'c' },
    sessionId: 's',
    contentVersion: 'v1',
  };
  return { ...base, aux, window, ...more } as unknown as MobileMessagesReply;
};
const range = { from: 0, to: 3, total: 3 };
const snapshot = (items: readonly Item[], head = {}, more = {}) => {
  const page = { messages: items.map(({ message }) => message), busy: false, view: view({ range, items, ...head }) };
  return reply({ status: 'snapshot', page, ...more });
};
const changes = (items: readonly Item[], removed: readonly string[] = [], head = {}, more = {}) =>
  reply({
    status: 'diff',
    baseVersion: 'v1',
    contentVersion: 'v2',
    changes: { items, removed, view: view({ range, ...head }), extras: {} },
    ...more,
  });

const copy = materializeWindowReply(undefined, snapshot([item('m0', 0), item('m1', 1, 4)]));
const shown = ({ page }: CachedWindow) => page.view.items.map(({ message, contentVersion }) => `${message.id}.${contentVersion}`);

it('follows the messages, and buries those that others have replaced', () => {
  const next = materializeWindowReply(copy, changes([item('m2', 2), item('n0', 0, 1, 'm0')]));
  expect(shown(next)).toEqual(['n0.1', 'm1.4', 'm2.1']);
  expect(next).toMatchObject({ tombstones: ['m0'], page: { busy: false, view: { removed: ['m0'] } } });
  expect(materializeWindowReply(next, reply({ status: 'notModified', contentVersion: 'v2' }))).toEqual(next);
  expect(() => materializeWindowReply(next, snapshot([item('m0', 0)]))).toThrow('body_invalid');
  const anew = materializeWindowReply(next, snapshot([item('m0', 0)], { epoch: 'e2', revision: 1, removed: ['x'] }));
  expect([shown(anew), anew.tombstones]).toEqual([['m0.1'], ['x']]);
});

it('keeps a window under what was asked for, unless its anchor is gone', () => {
  const request = { limit: 50, anchor: 'm9' };
  const placed = { window: { ...range, limit: 50, anchor: 'm9' } };
  expect(materializeWindowReply(undefined, snapshot([], {}, placed), request).geometryKey).toBe(cacheWindowKey('s', request));
  expect(materializeWindowReply(undefined, snapshot([], {}, { resetReason: 'anchor_stale' }), request).geometryKey).toBe(
    cacheWindowKey('s'),
  );
  expect(cacheWindowKey('s')).toBe('["orvo.mobile.window.v1","s",50,null,null]');
  const unsound: readonly [string, WindowRequest][] = [
    ['', {}],
    ['s', { limit: 0 }],
    ['s', { limit: 201 }],
    ['s', { limit: 1.5 }],
    ['s', { cursor: 'c', anchor: 'a' }],
  ];
  for (const [session, wrong] of unsound) expect(() => cacheWindowKey(session, wrong)).toThrow('geometry');
});

it.each<[string, MobileMessagesReply, (CachedWindow | null)?, WindowRequest?]>([
  ['body_missing', changes([]), null],
  ['owner', changes([], [], {}, { sessionId: 's2' })],
  ['version', changes([], [], {}, { baseVersion: 'v0' })],
  ['geometry', snapshot([]), copy, { limit: 20 }],
  ['geometry', snapshot([]), copy, { anchor: 'm9' }],
  ['geometry', reply({ status: 'notModified', window: { ...range, to: 4, limit: 50, anchor: null } })],
  ['epoch', changes([], [], { epoch: 'e2' })],
  ['regressed', changes([], [], { revision: 4 })],
  ['regressed', changes([item('m1', 1, 3)])],
  ['regressed', snapshot([item('m1', 1, 3)])],
  ['body_invalid', changes([item('m1', 1, 5)], ['m1'])],
  ['body_invalid', changes([item('m2', 1)])],
  ['body_invalid', snapshot([item('m0', 3)])],
  ['body_invalid', changes([]), { ...copy, page: { ...copy.page, messages: [] } }],
  ['body_invalid', changes([]), JSON.parse('{"page":{"messages":[],"view":{"items":[null]}},"tombstones":[]}') as CachedWindow],
])('misses with %s what does not fit the copy (%#)', (reason, unfitting, cached = copy, request?) => {
  expect(() => materializeWindowReply(cached ?? undefined, unfitting, request)).toThrow(expect.objectContaining({ reason }));
});
