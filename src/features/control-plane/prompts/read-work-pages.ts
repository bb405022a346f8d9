// Reads the computer's work history batch by batch, until there is no more of it.
import { codedError } from '../../../../lib/coded-error';
import type { WorkBatch, WorkBatchCursor, WorkBatchSession } from '../../../../shared/agent-contract/work-batch';
import { failureCode } from '../clients/model/failure-code';
import { fitOneQuestion, markOf, type WorkCursors } from './model/work-history';

interface Pages {
  /** From where to read on, by session. */
  readonly cursors: WorkCursors;
  /** Reads a batch and keeps it. */
  readonly read: (cursors: WorkCursors, sessionId?: string) => Promise<WorkBatch>;
  /** All sessions that there are. */
  readonly list: () => Promise<readonly string[]>;
  readonly keep: (batch: WorkBatch) => void;
}

const NO_PROGRESS = 'work_history_sync_no_progress';
/** The computer cannot say anything of such a session. */
const MISSING: readonly unknown[] = ['mobile.page_unavailable', 'mobile.session_absent'];

const join = (cursors: WorkCursors, { sessions }: WorkBatch): WorkCursors => ({
  ...cursors,
  ...Object.fromEntries(sessions.map(({ sessionId, cursor }) => [sessionId, cursor])),
});

/** All of one session. Fails with "work_history_sync_no_progress" when the computer does not get on with it. */
export async function readWorkSession({ cursors, read }: Pick<Pages, 'cursors' | 'read'>, id: string): Promise<WorkBatch> {
  let cursor: WorkBatchCursor | undefined = cursors[id];
  let mark = '';
  for (;;) {
    const batch = await read(cursor === undefined ? {} : { [id]: cursor }, id);
    const next = markOf(batch);
    if (batch.unavailable.length > 0) throw codedError(NO_PROGRESS);
    if (!batch.more) return batch;
    if (batch.sessions.length === 0 || next === mark) throw codedError(NO_PROGRESS);
    mark = next;
    cursor = batch.sessions.find(({ sessionId }) => sessionId === id)?.cursor ?? cursor;
  }
}

/** All sessions: together as long as the computer gets on, then one after another. */
export async function readWorkPages({ cursors: known, read, list, keep }: Pages): Promise<WorkBatch> {
  const found = new Map<string, WorkBatchSession>();
  const readAndNote: Pages['read'] = async (...question) => {
    const batch = await read(...question);
    for (const session of batch.sessions) found.set(session.sessionId, session);
    return batch;
  };
  let cursors = known;
  let mark = '';
  while (fitOneQuestion(cursors)) {
    const batch = await readAndNote(cursors);
    if (!batch.more) return { ...batch, sessions: [...found.values()] };
    const next = markOf(batch);
    if (batch.unavailable.length > 0 || batch.sessions.length === 0 || next === mark) break;
    mark = next;
    cursors = join(cursors, batch);
  }

  const unavailable: string[] = [];
  for (const id of new Set(await list())) {
    try {
      await readWorkSession({ cursors, read: readAndNote }, id);
    } catch (error) {
      const code = failureCode(error);
      if (code !== NO_PROGRESS && !MISSING.includes(code)) throw error;
      unavailable.push(id);
    }
  }
  const summary = { sessions: [], unavailable, more: unavailable.length > 0 };
  keep(summary);
  return { ...summary, sessions: [...found.values()] };
}
