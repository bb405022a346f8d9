// How a prompt on its way is told to the user: the names of the outbox texts in the connection's copy.
import type { Optional } from '../../../../../lib/json';
import type { PromptAcceptance } from '../../../../../shared/agent-contract/prompt-acceptance';
import type { PendingFirstMessage } from './pending-first-message';

export type DeliveryState = 'unknown' | 'delivered' | 'failed' | 'queued' | 'sending';

interface DeliveryFacts {
  readonly pendingStatus: PendingFirstMessage['status'];
  readonly ack: PromptAcceptance;
  readonly confirmed: boolean;
  readonly error: string;
  readonly queued: boolean;
  readonly creationPending: boolean;
}

export function outboxDeliveryState(facts: Optional<DeliveryFacts>): DeliveryState {
  const { pendingStatus, ack, confirmed, error, queued, creationPending } = facts;
  if (pendingStatus === 'unconfirmed' || ack?.status === 'acceptance_unknown') return 'unknown';
  if (confirmed === true || ack !== undefined) return 'delivered';
  if (pendingStatus === 'error' || error) return 'failed';
  if (queued === true) return 'queued';
  return creationPending === true || pendingStatus !== undefined ? 'sending' : 'queued';
}

/** A first message waits on the phone from the moment it is saved until a request goes out. */
export function pendingDeliveryState(pending: PendingFirstMessage): DeliveryState {
  const { status, deliveryConfirmed, originalOutboxDurable, promptIssued } = pending;
  const queued = status === 'creating' && originalOutboxDurable && !promptIssued;
  return outboxDeliveryState({ pendingStatus: status, confirmed: deliveryConfirmed, queued });
}
