// Carries the first message of a new session from the home screen to the conversation while it is being delivered.
import { outboxScopeKey } from '../../core/owner-keys';
import type { OutboxScope } from '../../core/owner-keys';
import { DOMAIN_FIELDS } from '../../core/state';
import { defineStateDomain, retiresPc } from '../../core/state-domain';
import type { Guard } from '../../core/state-domain';
import type { PendingFirstMessage } from './pending-first-message';

type Pending = PendingFirstMessage;
/** Answers what follows on the message that is pending when the change is planned. */
type Change = (pending: Pending | null) => Pending | null;

interface Failure {
  readonly error: string;
  /** Its text is in the outbox, and nowhere else. */
  readonly isSaved: boolean;
  readonly sessionId?: string | undefined;
  /** Under which it begins another session, since its own is gone. */
  readonly nextId?: string | undefined;
}

/** The same owner; a message whose workspace was not known yet may learn it now. */
const isOwnedBy = ({ scope }: Pending, owner: OutboxScope) =>
  (scope.directory === '' || scope.directory === owner.directory) &&
  outboxScopeKey({ ...scope, directory: owner.directory }) === outboxScopeKey(owner);

const renew = ({ sessionId: _gone, ...pending }: Pending, clientRequestId: string): Pending => ({
  ...pending,
  clientRequestId,
  promptIssued: false,
});
const withoutError = ({ error: _error, ...pending }: Pending): Pending => pending;

export function createPromptState() {
  const domain = defineStateDomain<Change>()({
    name: 'prompt',
    fields: DOMAIN_FIELDS.prompt,
    resets: ['pc'],
    plan({ own, intent, resets }) {
      const pending = retiresPc(resets) ? null : own.pendingFirstMessage;
      return { patch: { pendingFirstMessage: intent === undefined ? pending : intent(pending) } };
    },
  });

  /** Changes the pending message only while it is the one that the caller delivers. */
  const settle = (clientRequestId: string, scope: OutboxScope, change: (pending: Pending) => Pending, guard?: Guard) =>
    domain.command((pending) => {
      const applies = pending !== null && pending.clientRequestId === clientRequestId && isOwnedBy(pending, scope);
      return applies ? change({ ...pending, scope }) : pending;
    }, guard);
  const inSession = (sessionId: string | undefined) => (sessionId === undefined ? {} : { sessionId });

  return {
    registration: domain.registration,
    start: (message: Pending, guard?: Guard) => domain.command(() => message, guard),
    /** After a restart; never over a message that is there. */
    restore: (message: Pending, guard?: Guard) => domain.command((pending) => pending ?? message, guard),
    issued: (id: string, scope: OutboxScope, guard?: Guard) => settle(id, scope, (pending) => ({ ...pending, promptIssued: true }), guard),
    durable: (id: string, scope: OutboxScope, guard?: Guard) =>
      settle(id, scope, (pending) => ({ ...pending, originalOutboxDurable: true }), guard),
    sessionCreated: (id: string, scope: OutboxScope, sessionId: string, guard?: Guard) =>
      settle(id, scope, (pending) => ({ ...pending, sessionId }), guard),
    ready: (id: string, scope: OutboxScope, sessionId: string, deliveryConfirmed = true, guard?: Guard) =>
      settle(id, scope, (pending) => ({ ...withoutError(pending), sessionId, status: 'ready', deliveryConfirmed }), guard),
    failed: (id: string, scope: OutboxScope, { error, isSaved, sessionId, nextId }: Failure, guard?: Guard) =>
      settle(
        id,
        scope,
        (pending) => ({
          ...(nextId === undefined ? { ...pending, ...inSession(sessionId) } : renew(pending, nextId)),
          status: 'error',
          error,
          originalOutboxDurable: isSaved,
        }),
        guard,
      ),
    unconfirmed: (id: string, scope: OutboxScope, sessionId?: string, guard?: Guard) =>
      settle(id, scope, (pending) => ({ ...withoutError(pending), ...inSession(sessionId), status: 'unconfirmed' }), guard),
    /** The user knows of the failure, and has the text. */
    dismissFailed: () => domain.command((pending) => (pending?.status === 'error' && !pending.originalOutboxDurable ? null : pending)),
    consume: (guard?: Guard) => domain.command(() => null, guard),
  };
}
