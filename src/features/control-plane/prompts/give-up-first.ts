// The end of a first message that the computer surely does not have: its text is back where it was written, with the reason.
import type { Core } from '../runtime/core';
import type { Ask } from '../runtime/services';
import { dropOptimisticUser } from '../sessions/model/projection/optimistic-user';
import { createBubbles } from './bubbles';
import type { IntentCapture } from './intent-scope';

interface Failure {
  /** For the user. */
  readonly error: string;
  readonly sessionId: string | undefined;
  /** Its session is no longer there: the next try makes another, under an id of its own. */
  readonly isGone: boolean;
}

export function createGiveUpFirst(core: Core, ask: Ask<'outbox'>) {
  const { domains, read, submit } = core;
  const bubbles = createBubbles(core);
  return async (id: string, { scope, isCurrent }: Pick<IntentCapture, 'scope' | 'isCurrent'>, { error, sessionId, isGone }: Failure) => {
    // What could not be read may never have been saved.
    const wasSaved = read().pendingFirstMessage?.originalOutboxDurable === true;
    const isSaved = !(await ask.outbox.giveBack(id).catch(() => !wasSaved));
    const nextId = isGone && !isSaved ? ask.outbox.nextId(id) : undefined;
    const state = domains.prompt.failed(id, scope, { error, isSaved, sessionId, nextId }, isCurrent);
    const hasBubble = sessionId !== undefined && domains.sessions.readProjection(sessionId) !== undefined;
    if (hasBubble) await bubbles.applyOptimistic(sessionId, (session) => dropOptimisticUser(session, id), isCurrent, state);
    else await submit([state]);
  };
}
