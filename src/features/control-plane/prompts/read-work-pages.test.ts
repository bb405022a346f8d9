import { expect, it } from 'vitest';
import { codedError } from '../../../../lib/coded-error';
import type { WorkBatch, WorkBatchSession } from '../../../../shared/agent-contract/work-batch';
import { joinBatch, nothingKept, type WorkCursors } from './model/work-history';
import { readWorkPages } from './read-work-pages';

const session = (sessionId: string, version: string, ordinals: readonly number[] = []): WorkBatchSession => ({
  sessionId,
  reset: false,
  messages: ordinals.map((ordinal) => ({ id: `m${ordinal}`, ordinal, preview: `${ordinal}` })),
  removed: [],
  cursor: { version, head: null },
});
const batch = (more: boolean, ...sessions: readonly WorkBatchSession[]): WorkBatch => ({ sessions, unavailable: [], more });

const manySessions: WorkCursors = Object.fromEntries(Array.from({ length: 257 }, (_, at) => [`s${at}`, { version: 'v', head: null }]));

it('reads all sessions together, and one by one where the computer does not get on with them', async () => {
  const asked: (string | undefined)[] = [];
  const kept: WorkBatch[] = [];
  const play = (replies: Readonly<Record<string, readonly (WorkBatch | Error)[]>>, cursors: WorkCursors = {}) => {
    const left = new Map(Object.entries(replies).map(([name, list]) => [name, [...list]]));
    asked.length = 0;
    return readWorkPages({
      cursors,
      list: () => Promise.resolve(['a', 'b', 'a']),
      keep: (summary) => kept.push(summary),
      async read(_cursors, id) {
        asked.push(id);
        const reply = left.get(id ?? 'all')?.shift();
        if (reply === undefined || reply instanceof Error) throw reply ?? codedError('asked too often');
        return reply;
      },
    });
  };

  const together = await play({ all: [batch(true, session('a', '1')), batch(false, session('b', '1'))] });
  expect([together.sessions.length, together.more, asked]).toEqual([2, false, [undefined, undefined]]);

  const stuck = batch(true, session('a', '1'));
  const apart = await play({ all: [stuck, stuck], a: [batch(false)], b: [codedError('mobile.session_absent')] });
  expect([apart, asked]).toEqual([{ sessions: [session('a', '1')], unavailable: ['b'], more: true }, [undefined, undefined, 'a', 'b']]);
  expect(kept).toEqual([{ sessions: [], unavailable: ['b'], more: true }]);

  await play({ a: [batch(false)], b: [batch(false)] }, manySessions);
  expect(asked).toEqual(['a', 'b']);
  await expect(play({ all: [codedError('request_timeout')] })).rejects.toThrow('request_timeout');
});

it('keeps the last fifty messages of a session, and nothing of one that begins anew', () => {
  const ordinals = Array.from({ length: 60 }, (_, at) => at);
  const full = joinBatch(nothingKept, batch(false, session('a', '1', ordinals)), 1);
  const kept = joinBatch(full, batch(false, { ...session('a', '2', [60]), removed: ['m59'] }), 2).sessions['a'];
  expect([kept?.messages.length, kept?.messages[0]?.ordinal, kept?.messages.at(-1)?.ordinal]).toEqual([50, 10, 60]);
  expect(joinBatch(full, batch(false, { ...session('a', '3'), reset: true }), 3).sessions['a']?.messages).toEqual([]);
});

it('keeps fifty sessions: what was just read, and the first of the list', () => {
  const ids = Array.from({ length: 150 }, (_, at) => `s${at}`);
  const all = ids.reduce((history, id, at) => joinBatch(history, batch(false, session(id, '1')), at, ids), nothingKept);
  expect(Object.keys(all.sessions)).toEqual([...ids.slice(0, 49), 's149']);
});
