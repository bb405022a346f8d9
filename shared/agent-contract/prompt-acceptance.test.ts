/*
 * Passes sample answers through the shape check and then the release rule, which reads its fields
 * without checking them again.
 */
import { expect, it } from 'vitest';
import { canReleasePromptPayload, isPromptAcceptance } from './prompt-acceptance';

it('recognises the answer to a prompt, and when the phone may let go of its copy', () => {
  const sound = [
    [{}, true],
    [{ queued: null, position: null }, true],
    [{ status: 'accepted', execution: 'confirmed' }, true],
    [{ status: 'accepted' }, false],
    [{ status: 'acceptance_unknown', execution: 'confirmed' }, false],
    [{ status: 'queued', queued: true, position: 0 }, false],
  ] as const;
  for (const [fields, released] of sound) {
    const answer = { messageId: 'm1', ...fields };
    expect(isPromptAcceptance(answer) && canReleasePromptPayload(answer)).toBe(released);
  }
  // Each entry spoils one field; the empty id replaces 'm1' because the spread comes after it.
  // Null is refused here for queueDepth and recoverable, though queued and position may hold it.
  const wrong = [{ messageId: '' }, { status: 'done' }, { position: -1 }, { position: 0.5 }, { queueDepth: null }, { recoverable: null }];
  expect([null, [], {}, ...wrong.map((fields) => ({ messageId: 'm1', ...fields }))].filter(isPromptAcceptance)).toEqual([]);
});
