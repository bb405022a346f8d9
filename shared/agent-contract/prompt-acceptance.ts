// The engine's answer to a prompt, and when the phone may let go of its own copy.
import { isRecord, isWhole } from '../../lib/json';

export interface PromptAcceptance {
  readonly messageId: string;
  readonly clientRequestId?: string;
  readonly status?: 'accepted' | 'queued' | 'completed' | 'acceptance_unknown';
  readonly execution?: 'confirmed' | 'unconfirmed';
  readonly queued?: boolean | null;
  readonly position?: number | null;
  readonly queueDepth?: number;
  readonly recoverable?: boolean;
  readonly [field: string]: unknown;
}

const STATUSES: readonly unknown[] = [undefined, 'accepted', 'queued', 'completed', 'acceptance_unknown'];
const EXECUTIONS: readonly unknown[] = [undefined, 'confirmed', 'unconfirmed'];

export function isPromptAcceptance(value: unknown): value is PromptAcceptance {
  if (!isRecord(value)) return false;
  const { messageId, clientRequestId, status, execution, queued, position, queueDepth, recoverable } = value;
  return (
    typeof messageId === 'string' &&
    messageId !== '' &&
    (clientRequestId === undefined || typeof clientRequestId === 'string') &&
    STATUSES.includes(status) &&
    EXECUTIONS.includes(execution) &&
    (queued === undefined || queued === null || typeof queued === 'boolean') &&
    (position === undefined || position === null || isWhole(position)) &&
    (queueDepth === undefined || isWhole(queueDepth)) &&
    (recoverable === undefined || typeof recoverable === 'boolean')
  );
}

/**
 * Whether the prompt is safe with the engine. Otherwise the copy stays until the engine's own view shows the message: a queue ends
 * with its program.
 */
export function canReleasePromptPayload({ status, execution }: PromptAcceptance): boolean {
  if (status === 'acceptance_unknown' || status === 'queued') return false;
  return execution === 'confirmed' || (status === undefined && execution === undefined);
}
