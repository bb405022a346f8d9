import { expect, it } from 'vitest';
import { applyHistoryPage } from '../projection/history-page';
import { addOptimisticUser, markOptimisticFailed } from '../projection/optimistic-user';
import { createProjectorState, type SessionProjection } from '../projection/session-projection';
import { drawSession } from './session-drawing';

const long = 'word '.repeat(300);
const message = (id: string, createdAt: number, text = long, role = 'assistant') => ({
  id,
  role,
  createdAt,
  parts: [{ id: 'p', kind: 'text', text }],
});
const prompt = { localId: 'unsent', text: 'Unsent', ts: 15 };
const edit = { toolCallId: 'edit', tool: 'edit', status: 'success', fileChanges: [{ path: 'a.ts', additions: 3, deletions: 1 }] };
const session = applyHistoryPage(
  createProjectorState(),
  {
    messages: [
      { id: 'm0', role: 'assistant', createdAt: 1, parts: [{ id: 'p', kind: 'tool', toolCallId: 'edit' }] },
      ...[1, 2, 3, 4, 5, 6].map((n) => message(`m${n}`, n * 10)),
    ],
    tools: [edit],
  },
  100,
);
const withPrompt = markOptimisticFailed(addOptimisticUser(session, prompt), 'unsent');
const withNote = applyHistoryPage(
  createProjectorState(),
  { messages: [message('m1', 10), { ...message('note', 20, long.repeat(4), 'system'), developer: true }] },
  100,
);

it.each<[string, SessionProjection, number]>([
  ['the last messages of a long session', session, 2],
  ['an unsent prompt at its place among all messages', withPrompt, 8],
  ['something when the newest message does not show', withNote, 1],
])('first shows %s, and then the whole as if it had been drawn at once', (_, projection, count) => {
  const first = drawSession(projection, undefined, 100, true);
  const { shown } = drawSession(projection, undefined, 100);
  expect(first.shown).toEqual({ ...shown, activeSessionRows: shown.activeSessionRows.slice(-count) });
  expect(drawSession(projection, first.drawing, 100).shown).toEqual(shown);
});
