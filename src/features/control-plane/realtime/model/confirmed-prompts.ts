// Which prompts of a session the computer has, as far as an event tells of a session that is not open.
import { fieldsOf } from '../../../../../lib/json';
import { canonicalUserMessageId } from '../../../../../lib/sha256';
import type { OutboxEntry } from '../../prompts/model/outbox-entry';
import { emptyView, promptTrace } from '../../sessions/model/projection/canonical-view';
import { readList, readQueueEntry, readReceipt } from '../../sessions/model/projection/read-records';
import type { ReceiptFact } from '../../storage/checkpoints/event-facts';

export function confirmedPrompts(
  sessionId: string,
  fact: ReceiptFact,
  saved: readonly Pick<OutboxEntry, 'clientRequestId'>[],
): readonly string[] {
  const receipts = Object.entries(fieldsOf(fact.receipts)).flatMap(([id, value]) => {
    const receipt = readReceipt(value);
    return receipt === undefined ? [] : [[id, receipt] as const];
  });
  const view = { ...emptyView(), ready: true, receipts: new Map(receipts), queue: readList(fact.queue, readQueueEntry) };
  return saved
    .map(({ clientRequestId }) => clientRequestId)
    .filter((id) => promptTrace(view, canonicalUserMessageId(sessionId, id), id) === 'settled');
}
