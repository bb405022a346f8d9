import { expect, it } from 'vitest';
import { isRefusal } from '../../../../../lib/write-or-find';
import type { PromptTrace } from '../../sessions/model/projection/canonical-view';
import type { OutboxEntry } from './outbox-entry';
import { promptState, type PromptState } from './prompt-life';

const nothing = {};
const first = { creationArgs: { workspace: '/w' } };
const doubted = { ack: { messageId: 'm', status: 'acceptance_unknown' }, answeredBy: 'run 1' } as const;
const queued = { ack: { messageId: 'm', status: 'queued' }, answeredBy: 'run 1' } as const;

it.each<[string, Pick<OutboxEntry, 'ack' | 'answeredBy' | 'creationArgs'>, PromptTrace, string | false, PromptState]>([
  ['is in the conversation', doubted, 'settled', false, 'settled'],
  ['waits there, though no reply has come', first, 'waits', false, 'waits'],
  ['was lost with the queue', queued, 'lost', false, 'open'],
  ['has failed, and nothing is known', nothing, 'unseen', false, 'open'],
  ['may have arrived with its session', first, 'absent', false, 'unclear'],
  ['is nowhere in a session that was just read', first, 'absent', 'run 1', 'open'],
  ['is nowhere, but the program that doubts still runs', doubted, 'absent', 'run 1', 'unclear'],
  ['is nowhere, and the program that doubted has ended', doubted, 'absent', 'run 2', 'open'],
  ['was taken a moment ago, and does not show yet', queued, 'absent', 'run 1', 'waits'],
  ['was taken by a program that has ended', queued, 'absent', 'run 2', 'open'],
])('a prompt that %s', (_, entry, trace, readFrom, state) => {
  expect(promptState(entry, { trace, isFresh: readFrom !== false, run: readFrom || undefined })).toBe(state);
});

it('takes an answer for a refusal only when another try would be none the wiser', () => {
  const statuses = [400, 401, 402, 404, 408, 413, 422, 429, 500, 502];
  expect(statuses.filter((status) => isRefusal({ status }))).toEqual([400, 402, 404, 413, 422]);
  expect(isRefusal(new Error('offline'))).toBe(false);
});
