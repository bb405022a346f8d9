import { expect, it } from 'vitest';
import { failLost } from './fail-lost';
import { applyHistoryPage } from './history-page';
import { addOptimisticUser, bindOptimisticUser, markOptimisticFailed } from './optimistic-user';
import { applyQueueSnapshot } from './queue-snapshot';
import { createProjectorState } from './session-projection';

const NOW = 10_000;
const message = (id: string, createdAt: number, role = 'assistant') => ({ id, sessionId: 's', role, createdAt, parts: [] });
const known = { messages: [message('a', 1, 'user'), message('b', 3)], nextCursor: 'older' };

it.each<[string, object, object, 'lost' | 'kept' | 'gone']>([
  ['is lost when it is neither among the messages nor in the queue', known, {}, 'lost'],
  ['waits in the queue', known, { items: [{ messageId: 'u', queue: 'steer' }] }, 'kept'],
  ['is there', { ...known, messages: [...known.messages, message('u', 4, 'user')] }, {}, 'kept'],
  ['may be further back than what was read', { ...known, messages: [message('y', 8), message('z', 9)] }, {}, 'gone'],
])('a prompt that an older computer has taken %s', (_, page, queue, fate) => {
  const before = applyHistoryPage(createProjectorState(), known, NOW);
  // By the phone's clock, which is an hour ahead.
  const sent = bindOptimisticUser(addOptimisticUser(before, { localId: 'l', text: '还有', ts: 3_600_000 }), 'l', 'u');
  const read = applyQueueSnapshot(applyHistoryPage(sent, page, NOW), queue);
  const [bubble] = failLost(read, sent).optimistic;
  expect(bubble === undefined ? 'gone' : bubble.failed === true ? 'lost' : 'kept').toBe(fate);
  // It may have been sent while the computer was asked.
  expect(failLost(read, before)).toBe(read);
});

it('nobody says of a prompt that is older than all that was read whether it is lost', () => {
  const page = { messages: [message('y', 8), message('z', 9)], nextCursor: 'older' };
  const read = applyHistoryPage(createProjectorState(), page, NOW);
  const shown = bindOptimisticUser(addOptimisticUser(read, { localId: 'l', text: '还有', ts: 2 }), 'l', 'u');
  expect(failLost(applyHistoryPage(shown, page, NOW), shown).optimistic).toEqual([]);
});

it('a prompt that has arrived leaves with its message, whatever was feared for it', () => {
  const failed = markOptimisticFailed(
    addOptimisticUser(createProjectorState(), { localId: 'l', text: '还有', ts: 1, expectedMessageId: 'u' }),
    'l',
  );
  const there = applyHistoryPage(failed, { ...known, messages: [message('u', 2, 'user'), message('v', 4)] }, NOW);
  const later = applyHistoryPage(there, { ...known, messages: [message('v', 4), message('w', 5)] }, NOW);
  expect(there.optimistic[0]).toMatchObject({ boundMessageId: 'u', failed: false });
  expect(failLost(later, there).optimistic).toEqual([]);
});
