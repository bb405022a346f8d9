// The end of a first message that the computer surely does not have: text and files are back where they were written, with the reason.
import type { Core } from '../runtime/core';
import type { Ask } from '../runtime/services';
import { dropOptimisticUser } from '../sessions/model/projection/optimistic-user';
import { createBubbles } from './bubbles';
import type { IntentCapture } from './intent-scope';
import type { PendingFirstMessage } from './model/pending-first-message';

interface Failure {
  /** For the user. */
  readonly error: string;
  /** Its session is no longer there: the next try makes another, under an id of its own. */
  readonly isGone?: boolean;
}

export function createGiveUpFirst(core: Core, ask: Ask<'outbox'>) {
  const { domains, read, submit } = core;
  const { prompt, sessions } = domains;
  const bubbles = createBubbles(core);
  return async (message: PendingFirstMessage, { isCurrent }: Pick<IntentCapture, 'isCurrent'>, { error, isGone = false }: Failure) => {
    const { clientRequestId: id, scope, sessionId } = message;
    // The user may have sent another one since, which is over: now this one is to be told of again.
    await submit([prompt.restore(message, isCurrent)]);
    const { pendingFirstMessage: shown } = read();
    // What could not be read may never have been saved.
    const wasSaved = shown?.clientRequestId !== id || shown.originalOutboxDurable;
    const isSaved = !(await ask.outbox.giveBack(id).catch(() => !wasSaved));
    const nextId = isGone && !isSaved ? ask.outbox.nextId(id) : undefined;
    const state = prompt.failed(id, scope, { error, isSaved, sessionId, nextId }, isCurrent);
    const hasBubble = sessionId !== undefined && sessions.readProjection(sessionId) !== undefined;
    if (hasBubble) await bubbles.applyOptimistic(sessionId, (session) => dropOptimisticUser(session, id), isCurrent, state);
    else await submit([state]);
  };
}
