import { expect, it } from 'vitest';
import type { MobileSession, MobileSessionsReply } from '../../../../../../shared/agent-contract/mobile-sync/sessions';
import { applyListReply } from './apply-list-reply';
import type { CachedList } from './apply-list-reply';

const owner = { boot: 'b', scope: 'all' };
const aux = { statuses: {}, permissions: [], questions: [], workspace: {} };
const row = (id: string, title = id) => ({ id, title }) as MobileSession;
const list: CachedList = {
  owner,
  contentVersion: 'v1',
  cutId: 'c1',
  nextFrom: 2,
  total: 4,
  sessions: [row('a'), row('b')],
  aux,
  nextCursor: 'p2',
};

/** `count` entries from `from` on, of something that has four. */
const reply = (from: number, count: number, more: object) => {
  const complete = from + count === 4;
  const place = { complete, window: { from, count, total: 4 }, ...(complete ? {} : { nextCursor: `from-${from + count}` }) };
  return { owner, resource: 'sessions', cut: { id: 'c1' }, aux, contentVersion: 'v1', ...place, ...more } as unknown as MobileSessionsReply;
};
const page = (from: number, sessions: readonly MobileSession[], more = {}) =>
  reply(from, sessions.length, { status: 'snapshot', sessions, retained: [], removed: [], ...more });
const diff = (from: number, upserts: readonly MobileSession[], removed: readonly string[] = [], more = {}) =>
  reply(from, upserts.length + removed.length, { status: 'diff', baseVersion: 'v1', contentVersion: 'v2', upserts, removed, ...more });
const unchanged = (more = {}) => reply(0, 0, { status: 'notModified', ...more });

it('keeps the known rows in their places, whether pages or differences arrive', () => {
  const ids = ({ sessions }: CachedList) => sessions.map(({ id, title }) => `${id}=${title}`);
  const whole = applyListReply(list, page(2, [row('c')], { retained: [row('z')] }));
  expect(whole).toMatchObject({ nextFrom: 3, nextCursor: 'from-3' });
  expect(ids(whole)).toEqual(['a=a', 'b=b', 'c=c', 'z=z']);
  expect(applyListReply(whole, page(0, [row('a')]))).toMatchObject({ nextFrom: 3, nextCursor: 'from-3' });

  const half = applyListReply(whole, diff(0, [row('d'), row('b', 'new')]));
  expect(ids(half)).toEqual(ids(whole));
  expect(applyListReply(half, unchanged())).toEqual(whole);
  const done = applyListReply(half, diff(2, [row('e')], ['a']));
  expect(ids(done)).toEqual(['b=new', 'c=c', 'z=z', 'd=d', 'e=e']);
  expect(Object.keys(done).sort()).toEqual(['aux', 'contentVersion', 'cutId', 'nextCursor', 'owner', 'sessions']);
});

it.each<[string, CachedList | undefined, MobileSessionsReply]>([
  ['aux_missing', list, unchanged({ aux: { global: { status: 'notModified', contentVersion: 'x' } } })],
  ['body_missing', undefined, diff(0, [row('c')])],
  ['owner', list, diff(0, [row('c')], [], { owner: { boot: 'b2', scope: 'all' } })],
  ['version', list, unchanged({ contentVersion: 'v2' })],
  ['page_gap', undefined, page(2, [row('c')])],
  ['page_gap', list, page(3, [row('c')])],
  ['page_gap', list, diff(2, [row('c')])],
  ['page_gap', list, diff(0, [])],
  ['page_gap', list, page(2, [row('c')], { complete: true })],
  ['body_invalid', list, diff(0, [row('c')], ['c'])],
  ['body_invalid', list, diff(0, [row('c'), row('c')])],
  ['body_invalid', list, page(2, [row('b', 'changed')])],
  ['body_invalid', list, page(2, [row('c')], { retained: [row('c', 'other')] })],
])('misses with %s what does not fit the copy (%#)', (reason, cached, unfitting) => {
  expect(() => applyListReply(cached, unfitting)).toThrow(expect.objectContaining({ code: 'mobile_sync_cache_miss', reason }));
});
