// One attempt to bring a first message to its session: the message is saved, the session made and bound to it, and the message sent.
import { codedError, tellUser } from '../../../../lib/coded-error';
import { present } from '../../../../lib/json';
import { requireCommitted } from '../../../../lib/transition';
import { isRefusal } from '../../../../lib/write-or-find';
import type { Core } from '../runtime/core';
import type { Ask } from '../runtime/services';
import { bindOptimisticUser, markOptimisticUnconfirmed } from '../sessions/model/projection/optimistic-user';
import { bubbleFor, createBubbles } from './bubbles';
import type { SessionCreation } from './create-session';
import { createDeliver } from './deliver';
import { createGiveUpFirst } from './give-up-first';
import type { IntentCapture } from './intent-scope';
import type { Intents } from './intents';
import { creationEntry, hasSameWords } from './model/first-message';
import type { OutboxEntry } from './model/outbox-entry';
import type { PendingFirstMessage } from './model/pending-first-message';
import { createOpenFirst } from './open-first';
import { promptFailure, promptTexts } from './texts';

export interface Attempt {
  readonly pending: Omit<PendingFirstMessage, 'scope'>;
  /** The user sends it again as it was saved. */
  readonly isRetry: boolean;
  /** Settles when the session that was made ahead is there, or is not. */
  readonly ahead?: Promise<unknown> | undefined;
  /** The message is safe. */
  readonly onDurable: () => void;
  /** A request may have reached the computer. */
  isIssued: boolean;
  isWithdrawn: boolean;
}

/** How far an attempt has come. */
interface Progress {
  sessionId?: string | undefined;
  /** The message itself has left. Before, whatever becomes of its session, the computer surely does not have it. */
  hasLeft: boolean;
}

export function createFirstDelivery(
  core: Core,
  ask: Ask<'attachments' | 'outbox' | 'computer' | 'reach' | 'conversations', 'conversations' | 'readiness'>,
  intents: Intents,
  createSession: SessionCreation['create'],
) {
  const { domains, submit, cacheOwner } = core;
  const { prompt } = domains;
  const bubbles = createBubbles(core);
  const deliver = createDeliver(core, ask);
  const giveUp = createGiveUpFirst(core, ask);
  const openFirst = createOpenFirst(ask, intents);

  /** Has the computer make the session that the saved message waits for. */
  const makeSession = async (intent: IntentCapture, entry: OutboxEntry, onIssue: () => void): Promise<OutboxEntry> => {
    const { clientRequestId, creationArgs, model, thinkingLevel } = entry;
    const chosen = creationArgs?.selectedModel ?? null;
    const settings = { model: chosen, thinkingLevel: chosen === null ? null : (creationArgs?.thinkingLevel ?? null) };
    const sessionId = await createSession(intent, { ...settings, clientRequestId, onIssue });
    const { scope, controller, isCurrent } = intent;
    const bound = await ask.outbox.bind(clientRequestId, sessionId, scope, controller.signal);
    const streamScope = domains.mobileSync.cursor()?.scope ?? '';
    await submit([
      prompt.sessionCreated(clientRequestId, scope, sessionId, isCurrent),
      domains.sessions.patchRuntime(sessionId, { model, thinkingLevel }, cacheOwner(), streamScope, isCurrent),
    ]);
    return intent.take(bound);
  };

  /** The computer may have the same words already: what becomes of those is to be known first. */
  const refuseRepeated = async ({ pending }: Attempt, { scope, isCurrent }: IntentCapture) => {
    const same = (await openFirst()).find((one) => one.scope.directory === scope.directory && hasSameWords(one, pending));
    if (same === undefined) return;
    await submit([prompt.start(same, isCurrent), domains.ui.notice('prompt', promptTexts.stillUnconfirmed, 'failure', isCurrent)]);
    throw tellUser(promptTexts.stillUnconfirmed);
  };

  const attempt = async (work: Attempt, intent: IntentCapture, progress: Progress) => {
    const { pending, isRetry, ahead, onDurable } = work;
    const { clientRequestId: id, draftHandoff } = pending;
    const { isCurrent } = intent;
    const onIssue = () => {
      intent.take(undefined);
      if (work.isIssued) return;
      work.isIssued = true;
      void submit([prompt.issued(id, intent.scope, isCurrent)]);
    };

    await intents.settleIntentDirectory(intent);
    if (!isRetry) await refuseRepeated(work, intent);
    const { scope } = intent;
    const saved = isRetry ? await ask.outbox.find(id) : undefined;
    const entry = saved ?? creationEntry({ ...pending, scope });
    if (!(await ask.outbox.keep(entry, draftHandoff))) throw tellUser(promptTexts.sentElsewhere);
    await submit([prompt.durable(id, scope, isCurrent)]);
    onDurable();
    if (ahead !== undefined) await intent.budget.run(() => ahead);

    const { sessionId: made } = pending;
    const bind = () =>
      made === undefined ? makeSession(intent, entry, onIssue) : ask.outbox.bind(id, made, scope, intent.controller.signal);
    const bound = intent.take(entry.sessionId === '' ? await bind() : entry);
    const { sessionId } = bound;
    progress.sessionId = sessionId;
    await bubbles.applyOptimistic(sessionId, bubbleFor(bound), isCurrent);
    const acceptance = await deliver(bound, intent, () => {
      onIssue();
      progress.hasLeft = true;
    });
    if (acceptance?.status === 'acceptance_unknown') throw codedError(acceptance.status);
    const isConfirmed = acceptance !== undefined || ask.outbox.hasArrived(sessionId, id);
    const ready = prompt.ready(id, scope, sessionId, isConfirmed, isCurrent);
    await bubbles.applyOptimistic(sessionId, (session) => bindOptimisticUser(session, id, acceptance?.messageId), isCurrent, ready);
    ask.later.conversations.refreshConversation(sessionId);
  };

  /** Nobody can tell whether the computer has the message: it will be asked. */
  const doubt = async (message: PendingFirstMessage, { isCurrent }: IntentCapture, sessionId: string) => {
    const { clientRequestId: id, scope } = message;
    await submit([prompt.restore(message, isCurrent)]);
    const state = prompt.unconfirmed(id, scope, sessionId, isCurrent);
    await bubbles.applyOptimistic(sessionId, (session) => markOptimisticUnconfirmed(session, id), isCurrent, state);
    await submit([domains.ui.notice('prompt', promptTexts.unconfirmed, 'failure', isCurrent)]);
    // An event may have told of it meanwhile.
    if ((await ask.outbox.find(id)) === undefined) await ask.outbox.release(id);
    return promptTexts.unconfirmed;
  };

  /** Answers the text for the user; undefined when the computer has the message after all. */
  const fail = async (
    pending: Attempt['pending'],
    intent: IntentCapture,
    { sessionId, hasLeft }: Progress,
    error: unknown,
  ): Promise<string | undefined> => {
    const { clientRequestId: id } = pending;
    const { scope, isCurrent } = intent;
    if (sessionId !== undefined && ask.outbox.hasArrived(sessionId, id)) {
      await submit([prompt.ready(id, scope, sessionId, true, isCurrent)]);
      return undefined;
    }
    const message = { ...pending, ...present({ sessionId }), originalOutboxDurable: true, scope };
    if (hasLeft && sessionId !== undefined && !isRefusal(error)) return doubt(message, intent, sessionId);
    const text = promptFailure(error, promptTexts.creationFailed);
    const isGone = sessionId !== undefined && isRefusal(error) && (await ask.conversations.isMissing(sessionId).catch(() => false));
    await giveUp(message, intent, { error: text, isGone });
    return text;
  };

  const tryOnce = async (work: Attempt, intent: IntentCapture): Promise<void> => {
    const progress: Progress = { sessionId: work.pending.sessionId, hasLeft: false };
    try {
      await attempt(work, intent, progress);
    } catch (error) {
      if (work.isWithdrawn) return;
      if (!intent.isCurrent()) throw error;
      const text = await fail(work.pending, intent, progress, error);
      if (text !== undefined) throw tellUser(text, { cause: error });
    } finally {
      ask.later.readiness.note('operation');
    }
  };

  /** What comes of it stands in `pendingFirstMessage`. Fails with a text for the user. */
  return async function deliverFirst(work: Attempt, intent: IntentCapture): Promise<void> {
    const { pending } = work;
    const { scope, isCurrent } = intent;
    requireCommitted(await submit([prompt.start({ ...pending, scope }, isCurrent)]), 'intent_scope_cancelled');
    await ask.outbox.alone(pending.clientRequestId, () => tryOnce(work, intent));
  };
}
