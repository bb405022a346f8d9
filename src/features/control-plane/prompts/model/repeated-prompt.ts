// The user presses send again on a draft that did not leave: it goes out as the prompt that was saved then.
import { sameFact } from '../../../../../lib/same-fact';
import type { OutboxEntry } from './outbox-entry';

/** A letter that was written and deleted again makes no other prompt. */
const contentOf = ({ clientRequestId: _id, ts: _ts, queue: _queue, workTargetKey: _target, composer, ...content }: OutboxEntry) => ({
  ...content,
  composer: composer && { ...composer, revision: 1 },
});

/** A prompt of which the computer has said something is never repeated. */
export const repeatedPrompt = (saved: readonly OutboxEntry[], prompt: OutboxEntry): OutboxEntry | undefined =>
  saved.find((entry) => sameFact(contentOf(entry), contentOf(prompt)));
