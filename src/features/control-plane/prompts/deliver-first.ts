// One attempt to bring a first message to its session: the message is saved, the session made and bound to it, and the message sent.
import { codedError, tellUser } from '../../../../lib/coded-error';
import { requireCommitted } from '../../../../lib/transition';
import type { Core } from '../runtime/core';
import type { Ask } from '../runtime/services';
import { bindOptimisticUser, dropOptimisticUser, markOptimisticUnconfirmed } from '../sessions/model/projection/optimistic-user';
import { bubbleFor, createBubbles } from './bubbles';
import type { SessionCreation } from './create-session';
import { createDeliver } from './deliver';
import type { Intent } from './intent-scope';
import type { Intents } from './intents';
import { creationEntry } from './model/first-message';
import type { OutboxEntry } from './model/outbox-entry';
import type { PendingFirstMessage } from './model/pending-first-message';
import { promptFailure, promptTexts } from './texts';

export interface Attempt {
  readonly pending: Omit<PendingFirstMessage, 'scope'>;
  /** The user sends it again as it was saved. */
  readonly isRetry: boolean;
  /** The failed message that the user has written anew. */
  readonly replaces?: string | undefined;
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
  /** A request has left, and nothing is known of it. */
  isUnclear: boolean;
}

export function createFirstDelivery(
  core: Core,
  ask: Ask<'outbox' | 'computer', 'conversations' | 'readiness'>,
  { findWorkspace }: Intents,
  createSession: SessionCreation['create'],
) {
  const { domains, submit, cacheOwner } = core;
  const { prompt } = domains;
  const bubbles = createBubbles(core);
  const deliver = createDeliver(core, ask);

  /** Has the computer make the session that the saved message waits for. */
  const makeSession = async (intent: Intent, entry: OutboxEntry, onIssue: () => void): Promise<OutboxEntry> => {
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

  const attempt = async (work: Attempt, intent: Intent, progress: Progress) => {
    const { pending, isRetry, replaces, ahead, onDurable } = work;
    const { clientRequestId: id, draftHandoff } = pending;
    const { isCurrent } = intent;
    const onIssue = () => {
      intent.take(undefined);
      progress.isUnclear = true;
      if (work.isIssued) return;
      work.isIssued = true;
      void submit([prompt.issued(id, intent.scope, isCurrent)]);
    };

    requireCommitted(await submit([prompt.start({ ...pending, scope: intent.scope }, isCurrent)]), 'intent_scope_cancelled');
    if (replaces !== undefined) await ask.outbox.release(replaces);
    await findWorkspace(intent);
    const { scope } = intent;
    const saved = isRetry ? await ask.outbox.find(id) : undefined;
    const entry = saved ?? creationEntry({ ...pending, scope });
    await ask.outbox.keep(entry, draftHandoff);
    await submit([prompt.durable(id, scope, isCurrent)]);
    onDurable();
    if (ahead !== undefined) await intent.budget.run(() => ahead);

    const bound = intent.take(entry.sessionId === '' ? await makeSession(intent, entry, onIssue) : entry);
    const { sessionId } = bound;
    Object.assign(progress, { sessionId, isUnclear: false });
    await bubbles.change(sessionId, bubbleFor(bound), isCurrent);
    const acceptance = await deliver(bound, intent, onIssue);
    if (acceptance?.status === 'acceptance_unknown') throw codedError(acceptance.status);
    const isConfirmed = acceptance !== undefined || ask.outbox.isConfirmed(sessionId, id);
    const ready = prompt.ready(id, scope, sessionId, isConfirmed, isCurrent);
    await bubbles.change(sessionId, (session) => bindOptimisticUser(session, id, acceptance?.messageId), isCurrent, ready);
    ask.later.conversations.refreshConversation(sessionId);
  };

  /** Answers the text for the user; undefined when the computer has the message after all. */
  const fail = async (id: string, intent: Intent, { sessionId, isUnclear }: Progress, error: unknown): Promise<string | undefined> => {
    const { scope, isCurrent } = intent;
    if (sessionId !== undefined && ask.outbox.isConfirmed(sessionId, id)) {
      await submit([prompt.ready(id, scope, sessionId, true, isCurrent)]);
      return undefined;
    }
    const text = isUnclear ? promptTexts.unconfirmed : promptFailure(error, promptTexts.creationFailed);
    const state = isUnclear ? prompt.unconfirmed(id, scope, sessionId, isCurrent) : prompt.failed(id, scope, text, sessionId, isCurrent);
    const mark = isUnclear ? markOptimisticUnconfirmed : dropOptimisticUser;
    if (sessionId === undefined) await submit([state]);
    else await bubbles.change(sessionId, (session) => mark(session, id), isCurrent, state);
    if (!isUnclear) return text;
    await submit([domains.ui.notice('prompt', text, 'failure', isCurrent)]);
    // An event may have told of it meanwhile.
    if (sessionId !== undefined && (await ask.outbox.find(id)) === undefined) await ask.outbox.release(id);
    return text;
  };

  /** What comes of it stands in `pendingFirstMessage`. Fails with a text for the user. */
  return async function deliverFirst(work: Attempt, intent: Intent): Promise<void> {
    const progress: Progress = { sessionId: work.pending.sessionId, isUnclear: false };
    try {
      await attempt(work, intent, progress);
    } catch (error) {
      if (work.isWithdrawn) return;
      if (!intent.isCurrent()) throw error;
      const text = await fail(work.pending.clientRequestId, intent, progress, error);
      if (text !== undefined) throw tellUser(text, { cause: error });
    } finally {
      ask.later.readiness.note('operation');
    }
  };
}
