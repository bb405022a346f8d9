import { expect, it } from 'vitest';
import { applyHistoryPage } from '../projection/history-page';
import { addOptimisticUser, markOptimisticFailed } from '../projection/optimistic-user';
import { createProjectorState, type SessionProjection } from '../projection/session-projection';
import { drawSession, newestOf } from './session-drawing';

const long = 'word '.repeat(300);
const message = (id: string, createdAt: number, text = long, role = 'assistant') => ({
  id,
  role,
  createdAt,
  parts: [{ id: 'p', kind: 'text', text }],
});
const prompt = { localId: 'unsent', text: 'Unsent', ts: 15 };
const session = applyHistoryPage(createProjectorState(), { messages: [1, 2, 3, 4, 5, 6].map((n) => message(`m${n}`, n * 10)) }, 100);
const withPrompt = markOptimisticFailed(addOptimisticUser(session, prompt), 'unsent');
const withNote = applyHistoryPage(
  createProjectorState(),
  { messages: [message('m1', 10), { ...message('note', 20, long.repeat(4), 'system'), developer: true }] },
  100,
);

it.each<[string, SessionProjection, number]>([
  ['the last messages of a long session', session, 3],
  ['an unsent prompt at its place among all messages', withPrompt, 7],
  ['something when the newest message does not show', withNote, 1],
])('first shows %s, and then the whole as if it had been drawn at once', (_, projection, count) => {
  const rowsOf = (drawn: ReturnType<typeof drawSession>) => drawn.shown.activeSessionRows;
  const first = drawSession(newestOf(projection), undefined, 100);
  const whole = drawSession(projection, undefined, 100);
  expect(rowsOf(first)).toEqual(rowsOf(whole).slice(-count));
  expect(drawSession(projection, first.drawing, 100).shown).toEqual(whole.shown);
});
