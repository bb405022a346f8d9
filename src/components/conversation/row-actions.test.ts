import { expect, it } from 'vitest';
import type { ChatRow } from '../../features/control-plane/sessions/model/rows/chat-row';
import { messageActionText, messageRowActions, retryableErrorRowId } from './row-actions';

const error = (id: string, messageId?: string): ChatRow => ({ kind: 'error', id, cls: 'generic', text: '', messageId });
const answer = (id: string): ChatRow => ({ kind: 'assistant', id, text: 'a', streaming: false });
const notice: ChatRow = { kind: 'notice', id: 'n', text: '' };
const sent = (...parts: Extract<ChatRow, { kind: 'user' }>['parts'][number][]): ChatRow => ({ kind: 'user', id: 'u', parts });
const held = (id: string, queue?: string): ChatRow => ({ kind: 'held', id, text: '等等', queue });

it.each<[string, readonly ChatRow[], string | null]>([
  ['the later of two', [error('e1'), error('e2')], 'e2'],
  ['followed by its own text and marks of work', [error('e', 'm'), answer('t_m_p1'), notice], 'e'],
  ['followed by another answer', [error('e', 'm'), answer('t_m2_p1')], null],
  ['of no message, followed by any answer', [error('e'), answer('t_m_p1')], null],
  ['followed by a prompt', [error('e'), sent()], null],
  ['none at all', [answer('t')], null],
])('an error may be tried again: %s', (_case, rows, id) => {
  expect(retryableErrorRowId(rows)).toBe(id);
});

it('offers for a message what can be done with it', () => {
  const keys = (row: ChatRow) => messageRowActions(row).map(({ key }) => key);
  const file = { type: 'file', file: { name: 'a.pdf' } } as const;
  expect(keys(sent(file))).toEqual(['copy']);
  expect(messageActionText(sent({ type: 'text', text: 'a' }, file, { type: 'text', text: 'b' }))).toBe('a\nb');
  expect(keys(answer('t'))).toEqual(['copy', 'select']);
  expect(keys(held('h_1', 'steer'))).toEqual(['copy', 'select', 'recall']);
  expect(keys(held('h_sending_1', 'sending'))).toEqual(['copy', 'select', 'drain']);
  expect(keys(notice)).toEqual([]);
});
