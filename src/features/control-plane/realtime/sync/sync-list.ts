// Brings the phone's copy of the session list to a cut: what has changed, or the first page and all that the phone still shows.
import { codedError } from '../../../../../lib/coded-error';
import type { MobileSessionsReply } from '../../../../../shared/agent-contract/mobile-sync/sessions';
import { applyListReply, type CachedList } from '../model/sync-cache/apply-list-reply';
import { sameOwner } from '../model/sync-cache/materialize-aux-reply';
import { miss, MobileSyncCacheMiss } from '../model/sync-cache/mobile-sync-cache-miss';
import type { CutReads } from './cut-reads';

const PAGE_SIZE = 50;
/** How many sessions a read may name. */
const MOST_NAMED = 128;

type Page = { readonly loadedIds: readonly string[]; readonly cursor?: string; readonly knownVersion?: string };

const readPage = async ({ readMaterializedSyncReply, gone }: CutReads, page: Page, fresh = false) => {
  const reply = await readMaterializedSyncReply((calls, cut) => calls.readMobileSessions({ ...cut, ...page, limit: PAGE_SIZE }), fresh);
  // A list without sessions is not believed.
  if (reply.status === 'diff' || (reply.status !== 'notModified' && reply.sessions.length > 0))
    for (const id of reply.removed) gone.add(id);
  return reply;
};

/** `loaded`: the sessions that the phone shows or holds. */
export async function syncList(
  reads: CutReads,
  held: CachedList | undefined,
  loaded: readonly string[],
): Promise<{ readonly list: CachedList; readonly status: MobileSessionsReply['status'] }> {
  const loadedIds = loaded.slice(0, MOST_NAMED);
  // Nothing builds on what another run of the computer's program has said.
  const copy = sameOwner(held?.owner, reads.bootstrap.owner) ? held : undefined;

  /** What has changed may come in several pages. */
  const readChanges = async (held: CachedList) => {
    let reply: MobileSessionsReply = await readPage(reads, { loadedIds, knownVersion: held.contentVersion });
    const { status } = reply;
    let changed = applyListReply(held, reply);
    while (reply.status === 'diff' && reply.nextCursor !== undefined) {
      reply = await readPage(reads, { loadedIds, cursor: reply.nextCursor, knownVersion: reply.baseVersion });
      // One that begins anew would never come to an end.
      if (reply.status === 'diff' && reply.window.from === 0) miss('page_gap');
      changed = applyListReply(changed, reply);
    }
    return { status, list: changed };
  };

  const readFirst = async () => {
    if (copy !== undefined) {
      try {
        return await readChanges(copy);
      } catch (error) {
        if (!(error instanceof MobileSyncCacheMiss)) throw error;
      }
    }
    const reply = await readPage(reads, { loadedIds }, copy !== undefined);
    return { status: reply.status, list: applyListReply(undefined, reply) };
  };

  const first = await readFirst();
  const { status } = first;
  let { list } = first;
  const { active } = reads.bootstrap.sync;
  const isWhole = status === 'snapshot' || status === 'reset';
  // What has changed says nothing of an open session that lies further back than the copy reaches.
  const rest = isWhole ? loaded.slice(MOST_NAMED) : active === undefined || holds(list, active.sessionId) ? [] : [active.sessionId];
  for (const reply of await readRetained(reads, rest)) list = applyListReply(list, reply);
  list = withoutRest(list);
  if (list.pendingDiff !== undefined) throw codedError('mobile_list_incomplete');
  return { list, status };
}

export const holds = ({ sessions }: CachedList, sessionId: string) => sessions.some(({ id }) => id === sessionId);

/** A list that holds all rows has no next page, whatever order they came in. */
function withoutRest(list: CachedList): CachedList {
  if (list.total === undefined || list.sessions.length !== list.total) return list;
  const { nextCursor: _, ...whole } = list;
  return { ...whole, nextFrom: list.total };
}

/** The rows of more sessions than one read may name: two reads at a time, answered in order. */
async function readRetained(reads: CutReads, ids: readonly string[]) {
  const slices = Array.from({ length: Math.ceil(ids.length / MOST_NAMED) }, (_, at) => ids.slice(at * MOST_NAMED, (at + 1) * MOST_NAMED));
  const replies: Awaited<ReturnType<typeof readPage>>[] = [];
  let next = 0;
  const reader = async () => {
    for (let at = next++; at < slices.length; at = next++) replies[at] = await readPage(reads, { loadedIds: slices[at] ?? [] });
  };
  await Promise.all([reader(), reader()]);
  return replies;
}

/** Reads the list on until it has so many pages more than the phone shows, or all. What is shown stays. */
export async function readMore(reads: CutReads, held: CachedList | undefined, shown: readonly string[], pages = 1): Promise<CachedList> {
  const wanted = shown.length + (pages - 0.5) * PAGE_SIZE;
  // A place in the list holds for one cut. A copy that was brought up to date by what has changed has none.
  const goesOn = held?.cutId === reads.bootstrap.sync.readCut.id && held.nextFrom !== undefined;
  let list = goesOn ? held : applyListReply(undefined, await readPage(reads, { loadedIds: shown.slice(0, MOST_NAMED) }));
  if (!goesOn) for (const reply of await readRetained(reads, shown.slice(MOST_NAMED))) list = applyListReply(list, reply);
  // A page that leads no further is the last.
  for (let from = -1; list.nextCursor !== undefined && from < (list.nextFrom ?? 0) && list.sessions.length < wanted;) {
    from = list.nextFrom ?? 0;
    list = applyListReply(list, await readPage(reads, { loadedIds: [], cursor: list.nextCursor }));
  }
  return withoutRest(list);
}
