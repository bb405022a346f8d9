import { expect, it } from 'vitest';
import type { MobileSessionsReply } from '../../../../../shared/agent-contract/mobile-sync/sessions';
import type { CachedList } from '../model/sync-cache/apply-list-reply';
import type { CutReads } from './cut-reads';
import { readMore, syncList } from './sync-list';

it('comes to an end with a computer whose every page is the first of several', async () => {
  const owner = { boot: 'b', scope: 'all' };
  const aux = { statuses: {}, permissions: [], questions: [], workspace: {} };
  const first = { owner, aux, contentVersion: 'v2', cut: { id: 'c' }, window: { from: 0, count: 1, total: 9 }, nextCursor: 'again' };
  const held = { ...first, contentVersion: 'v1', cutId: 'c', sessions: [] } as unknown as CachedList;
  const asked: unknown[] = [];
  const readMobileSessions = ({ knownVersion, cursor }: { knownVersion?: string; cursor?: string }) => {
    asked.push([knownVersion, cursor]);
    const change = { status: 'diff', baseVersion: 'v1', upserts: [{ id: 'a' }], removed: [] };
    const page = { status: 'snapshot', sessions: [{ id: 'a' }], retained: [], removed: [] };
    return { ...first, ...(knownVersion === undefined ? page : change) } as unknown as MobileSessionsReply;
  };
  const reads = {
    bootstrap: { owner, sync: { readCut: { id: 'c' } } },
    gone: new Set(),
    readMaterializedSyncReply: async (question: (calls: object, cut: object) => unknown) => question({ readMobileSessions }, {}),
  } as unknown as CutReads;

  expect((await syncList(reads, held, [])).list.sessions).toEqual([{ id: 'a' }]);
  expect(asked.splice(0)).toEqual([
    ['v1', undefined],
    ['v1', 'again'],
    [undefined, undefined],
  ]);
  expect((await readMore(reads, undefined, [])).sessions).toEqual([{ id: 'a' }]);
  expect(asked).toHaveLength(2);
});
