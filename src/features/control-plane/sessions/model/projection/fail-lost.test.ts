import { expect, it } from 'vitest';
import { failLost } from './fail-lost';
import { applyHistoryPage } from './history-page';
import { addOptimisticUser, bindOptimisticUser } from './optimistic-user';
import { applyQueueSnapshot } from './queue-snapshot';
import { createProjectorState } from './session-projection';

const NOW = 10_000;
const message = (id: string, createdAt: number, role = 'assistant') => ({ id, sessionId: 's', role, createdAt, parts: [] });
const known = { messages: [message('a', 1, 'user'), message('b', 3)], nextCursor: 'older' };

it.each<[string, object, object, boolean]>([
  ['is lost when it is neither among the messages nor in the queue', known, {}, true],
  ['waits in the queue', known, { items: [{ messageId: 'u', queue: 'steer' }] }, false],
  ['is there', { ...known, messages: [...known.messages, message('u', 4, 'user')] }, {}, false],
  ['may be further back than what was read', { ...known, messages: [message('y', 8), message('z', 9)] }, {}, false],
])('a prompt that an older computer has taken %s', (_, page, queue, isLost) => {
  const before = applyHistoryPage(createProjectorState(), known, NOW);
  // By the phone's clock, which is an hour ahead.
  const sent = bindOptimisticUser(addOptimisticUser(before, { localId: 'l', text: '还有', ts: 3_600_000 }), 'l', 'u');
  const read = applyQueueSnapshot(applyHistoryPage(sent, page, NOW), queue);
  expect(failLost(read, sent).optimistic[0]?.failed === true).toBe(isLost);
  // It may have been sent while the computer was asked.
  expect(failLost(read, before)).toBe(read);
});
