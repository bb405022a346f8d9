// The first message of a new session: a session and its first prompt under one id, once each.
//
//   saved ──▶ the session is made ──▶ bound to the message ──▶ sent like any prompt
//     └─ can be withdrawn until a request leaves
//
// Whatever fails after a request has left is unclear until the computer says what became of it.
import { abortError } from '../../../../lib/coded-error';
import { present } from '../../../../lib/json';
import { makeId } from '../../../../lib/random';
import { outboxScopeKey } from '../core/owner-keys';
import type { Core } from '../runtime/core';
import type { Ask } from '../runtime/services';
import { createSessionCreation } from './create-session';
import { type Attempt, createFirstDelivery } from './deliver-first';
import type { IntentCapture } from './intent-scope';
import { createIntents } from './intents';
import { lookAfterFirstMessages } from './look-after-first';
import { type FirstMessage, isSameMessage } from './model/first-message';
import type { PendingFirstMessage } from './model/pending-first-message';
import { promptTexts } from './texts';

/** The last message that the user has sent this way. */
interface Latest {
  readonly attempt: Attempt;
  readonly intent: IntentCapture;
  /** Never fails. */
  readonly over: Promise<unknown>;
}

export function createFirstMessages(
  core: Core,
  ask: Ask<'attachments' | 'link' | 'outbox' | 'computer' | 'conversations' | 'reach' | 'prompts', 'conversations' | 'readiness'>,
) {
  const { computerNow, deps, domains, read, submit } = core;
  const { prompt } = domains;
  const intents = createIntents(core, ask);
  const { act, currentScope } = intents;
  const { create, prepareConversation, adopt } = createSessionCreation(core, ask, intents);
  const deliverFirst = createFirstDelivery(core, ask, intents, create);
  let latest: Latest | undefined;
  const lookLater = lookAfterFirstMessages(core, ask, intents);

  const begin = (message: FirstMessage, directory: string, before: PendingFirstMessage | undefined, isRetry: boolean) => {
    const { text, attachments, model, thinkingLevel, draftHandoff } = message;
    const known = isRetry ? before : undefined;
    const prepared = isRetry ? undefined : adopt(directory, message);
    const promptIssued = known?.promptIssued ?? prepared !== undefined;
    const pending = {
      status: 'creating',
      text,
      attachments,
      model,
      thinkingLevel,
      clientRequestId: (known ?? prepared)?.clientRequestId ?? makeId(deps.platform.random, model === null ? 'cr' : 'cr2'),
      originalOutboxDurable: known?.originalOutboxDurable ?? false,
      since: known?.since ?? computerNow(),
      promptIssued,
      ...present({ draftHandoff, sessionId: known?.sessionId }),
    } as const;
    const marks = { isRetry, isIssued: promptIssued, isWithdrawn: false };
    return new Promise<void>((resolve, reject) => {
      const attempt: Attempt = { pending, ...marks, ahead: prepared?.over, onDurable: resolve };
      const work = (intent: IntentCapture) => {
        const { clientRequestId } = pending;
        ask.outbox.underWay.add(clientRequestId);
        const outcome = deliverFirst(attempt, intent).finally(() => {
          ask.outbox.underWay.delete(clientRequestId);
          // Another message may be shown by now: nothing else would tell that this one is unclear.
          lookLater();
        });
        latest = { attempt, intent, over: outcome.catch(() => undefined) };
        return outcome;
      };
      act(directory, work, { owner: known?.scope }).then(resolve, reject);
    });
  };

  return {
    prepareConversation,

    /**
     * What comes of it stands in `pendingFirstMessage`. With a draft the answer settles when the message is safe, or fails with a
     * text for the user.
     */
    startPendingFirstMessage(message: FirstMessage): Promise<void> | undefined {
      const { text, attachments, draftHandoff } = message;
      if (text.trim() === '' && attachments.length === 0) return undefined;
      const { pendingFirstMessage: last, runtimeConfig } = read();
      const directory = message.directory ?? runtimeConfig.workspacePath;
      const isHere = last !== null && outboxScopeKey(last.scope) === outboxScopeKey(currentScope(directory));
      const before = isHere ? last : undefined;
      const isRetry = before?.status === 'error' && isSameMessage(message, before);
      const safe = begin(message, directory, before, isRetry);
      safe.catch(() => undefined);
      return draftHandoff && safe;
    },

    /** Takes back a message of which nothing has left the phone: its text is where it was written. Answers whether that is so. */
    async withdrawPendingFirstMessage(id: string): Promise<boolean> {
      const { pendingFirstMessage: first } = read();
      const isWaiting = first?.clientRequestId === id && first.status === 'creating' && first.originalOutboxDurable;
      if (!isWaiting || latest?.attempt.pending.clientRequestId !== id) return false;
      const { attempt, intent, over } = latest;
      if (attempt.isIssued || attempt.isWithdrawn || !intent.isCurrent()) return false;
      attempt.isWithdrawn = true;
      intent.controller.abort(abortError('intent_scope_cancelled'));
      await over;
      try {
        if (!(await ask.outbox.alone(id, () => ask.outbox.giveBack(id)))) await ask.outbox.release(id);
        await submit([prompt.consume(() => read().pendingFirstMessage?.clientRequestId === id)]);
        return true;
      } catch (error) {
        await submit([prompt.failed(id, first.scope, { error: promptTexts.withdrawFailed, isSaved: true })]);
        throw error;
      }
    },

    /** A failure was told, and its text is back where it was written: the user has gone on. */
    async dismissFailedFirstMessage(): Promise<void> {
      await submit([prompt.dismissFailed()]);
    },

    /** The screens have taken over. */
    async consumePendingFirstMessage(): Promise<void> {
      await submit([prompt.consume()]);
    },
  };
}
