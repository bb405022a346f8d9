// The pages of an archive that were read so far, newest first, and the rows that they make.
//
//   loading ──▶ ready ◀──▶ an older page is on its way ──failed──▶ its reason stands above the rows, and only a press reads again
//      └──▶ failed          └──the computer has forgotten the place──▶ loading, from the newest page
import { codedError } from '../../../lib/coded-error';
import { fieldsOf, textOr } from '../../../lib/json';
import { lastingRead } from '../../../lib/lasting-read';
import { createListeners } from '../../../lib/listeners';
import { compactionMarkId } from '../../features/control-plane/sessions/model/projection/history-markers';
import { applyHistoryPage, applyHistoryPrepend } from '../../features/control-plane/sessions/model/projection/history-page';
import { createProjectorState } from '../../features/control-plane/sessions/model/projection/session-projection';
import type { ChatRow } from '../../features/control-plane/sessions/model/rows/chat-row';
import { projectChatRows } from '../../features/control-plane/sessions/model/rows/project-chat-rows';
import { EMPTY_ROW_CACHE } from '../../features/control-plane/sessions/model/rows/row-cache';
import { asMessagesPage } from '../../features/control-plane/sessions/model/saved-page';

export type ArchiveFailure = 'not_found' | 'unavailable' | 'network';

export interface ArchiveViewState {
  readonly status: 'loading' | 'ready' | 'failed';
  /** Oldest first. */
  readonly rows: readonly ChatRow[];
  readonly hasOlder: boolean;
  readonly loadingOlder: boolean;
  readonly failure?: ArchiveFailure;
}

const LOADING: ArchiveViewState = { status: 'loading', rows: [], hasOlder: false, loadingOlder: false };

interface ArchiveOptions {
  /** The archive ends where the session was summed up. */
  readonly compactionId: string;
  /** Without a cursor the newest page. */
  readonly fetchPage: (cursor?: string) => Promise<unknown>;
  readonly now: () => number;
}

export function createArchiveSession({ compactionId, fetchPage, now }: ArchiveOptions) {
  const changed = createListeners<void>();
  let state = LOADING;
  let projection = createProjectorState();
  let cache = EMPTY_ROW_CACHE;
  /** Counts the beginnings; what belongs to an earlier one is dropped. */
  let generation = 0;

  const publish = (next: ArchiveViewState) => {
    state = next;
    changed.tell();
  };
  const read = async (isOver: () => boolean, cursor?: string) => {
    // Leaving the conversation for the archive ends every read, the archive's first one too.
    const page = asMessagesPage(await lastingRead(() => fetchPage(cursor), isOver));
    if (page === null) throw codedError('archive_page_invalid');
    return page;
  };
  const show = (next: typeof projection) => {
    projection = next;
    // The computer tells with its pages all that was noted in the session since.
    const end = projection.markers.get(compactionMarkId(compactionId))?.ts ?? Infinity;
    const timeline = projection.timeline.filter(({ type, ts }) => type === 'message' || ts <= end);
    const made = projectChatRows({ ...projection, timeline }, cache);
    ({ cache } = made);
    publish({ status: 'ready', rows: made.rows, hasOlder: (projection.historyCursor ?? null) !== null, loadingOlder: false });
  };

  const start = async () => {
    const own = ++generation;
    const isOver = () => own !== generation;
    publish({ status: 'loading', rows: state.rows, hasOlder: state.hasOlder, loadingOlder: false });
    try {
      const page = await read(isOver);
      if (isOver()) return;
      cache = EMPTY_ROW_CACHE;
      show(applyHistoryPage(createProjectorState(), page, now()));
    } catch (error) {
      if (!isOver()) publish({ ...LOADING, status: 'failed', failure: classifyArchiveFailure(error) });
    }
  };

  const readOlder = async () => {
    const cursor = projection.historyCursor ?? undefined;
    if (state.status !== 'ready' || state.loadingOlder || cursor === undefined) return;
    const own = generation;
    const isOver = () => own !== generation;
    const { failure: _, ...rest } = state;
    publish({ ...rest, loadingOlder: true });
    try {
      const page = await read(isOver, cursor);
      if (!isOver()) show(applyHistoryPrepend(projection, page, now()));
    } catch (error) {
      if (isOver()) return;
      if (fieldsOf(error)['status'] === 409) await start();
      else publish({ ...state, loadingOlder: false, failure: classifyArchiveFailure(error) });
    }
  };

  return {
    getState: () => state,
    subscribe: changed.add,
    start,
    /** Called with every movement near the oldest row. After a failure it does nothing: then the user has to press. */
    async loadOlder(): Promise<void> {
      if (state.failure === undefined) await readOlder();
    },
    retry: () => (state.status === 'failed' ? start() : readOlder()),
    /** What is under way is no longer wanted. */
    dispose(): void {
      generation++;
    },
  };
}

const GONE = /archive\.not_found|session\.not_found/;

/** A 404 that names the archive or session comes from the computer. Any other comes from a road that cannot carry the call. */
function classifyArchiveFailure(error: unknown): ArchiveFailure {
  const { status, code, body } = fieldsOf(error);
  if (status !== 404) return 'network';
  return GONE.test(`${textOr(code, '')} ${textOr(body, '')}`) ? 'not_found' : 'unavailable';
}
