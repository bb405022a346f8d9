// One attempt to bring a prompt to its session, from its bubble to what the computer has said of it.
import type { Optional } from '../../../../lib/json';
import { createKeyedQueue } from '../../../../lib/serial-queue';
import { isRefusal } from '../../../../lib/write-or-find';
import type { ModelSelection } from '../../../../shared/agent-contract/mobile-sync/catalog';
import type { PromptAcceptance } from '../../../../shared/agent-contract/prompt-acceptance';
import { deviceCopy } from '../core/copy/copy';
import type { Core } from '../runtime/core';
import type { Ask } from '../runtime/services';
import {
  bindOptimisticUser,
  dropOptimisticUser,
  markOptimisticFailed,
  markOptimisticUnconfirmed,
} from '../sessions/model/projection/optimistic-user';
import { createBubbles } from './bubbles';
import { createDeliver } from './deliver';
import type { IntentCapture } from './intent-scope';
import type { Intents } from './intents';
import type { DraftHandoff } from './model/draft-handoff';
import type { OutboxEntry } from './model/outbox-entry';
import { promptFailure, promptTexts } from './texts';

export type SendOptions = Optional<{
  /** The session's workspace. */
  directory: string;
  /** The draft that is used up once the prompt is saved. */
  draftHandoff: DraftHandoff;
  /** The prompt is safe, whatever becomes of the rest. */
  onDurable: () => void;
  model: ModelSelection;
  thinkingLevel: string;
}>;

/** How far an attempt has come. */
interface Progress {
  /** Until it is saved, the text stands in the composer. */
  isInComposer: boolean;
  hasLeft: boolean;
}

/** Why a prompt has to wait, as a name in the connection's copy. */
const unaligned = { timeout: 'alignmentTimeout', account_changed: 'alignmentOwner', failed: 'alignmentFailure' } as const;

export function createSend(
  core: Core,
  ask: Ask<'attachments' | 'outbox' | 'computer' | 'conversations' | 'reach' | 'workHistory', 'conversations' | 'readiness'>,
  { act }: Pick<Intents, 'act'>,
) {
  const { deps, domains, read, submit } = core;
  const bubbles = createBubbles(core);
  const deliver = createDeliver(core, ask);
  const inOrder = createKeyedQueue<string>();
  const report = (text: string, guard: () => boolean) => submit([domains.ui.notice('prompt', text, 'failure', guard)]);

  /** The prompt cannot go out now. Its text is only ever in one place: in the composer until it is saved here. */
  const holdBack = async (prompt: OutboxEntry, alignment: keyof typeof unaligned, { isInComposer }: Progress, isCurrent: () => boolean) => {
    const { sessionId, clientRequestId: id } = prompt;
    const why = read().networkType === 'none' ? promptTexts.offline : deviceCopy().workHistory[unaligned[alignment]];
    if (!isInComposer) {
      await ask.outbox.keep(prompt);
      await bubbles.publishQueuedConversation(prompt, isCurrent);
      await bubbles.giveUp(sessionId, (session) => markOptimisticFailed(session, id, why), isCurrent);
    }
    await report(why, isCurrent);
  };

  const conclude = async (prompt: OutboxEntry, acceptance: PromptAcceptance | undefined, isCurrent: () => boolean) => {
    const { sessionId, clientRequestId: id } = prompt;
    if (acceptance?.status === 'acceptance_unknown' && !ask.outbox.hasArrived(sessionId, id)) {
      await bubbles.applyOptimistic(sessionId, (session) => markOptimisticUnconfirmed(session, id), isCurrent);
      await report(promptTexts.unconfirmed, isCurrent);
      return;
    }
    const run = domains.mobileSync.cursor()?.boot ?? undefined;
    await bubbles.applyOptimistic(sessionId, (session) => bindOptimisticUser(session, id, acceptance?.messageId, run), isCurrent);
    deps.diagnostics.telemetry.markLinkSeg('first_user_op');
    ask.later.conversations.refreshConversation(sessionId);
  };

  const fail = async (prompt: OutboxEntry, error: unknown, { isInComposer, hasLeft }: Progress, isCurrent: () => boolean) => {
    const { sessionId, clientRequestId: id } = prompt;
    const trace = ask.outbox.traceOf(sessionId, id);
    if (trace === 'settled') await ask.outbox.release(id);
    if (trace === 'settled' || trace === 'waits') return;
    // Without an answer the computer may have it: it is asked.
    const isUnclear = hasLeft && !isRefusal(error);
    const why = isUnclear ? promptTexts.unconfirmed : promptFailure(error, promptTexts.sendFailed);
    const end = isInComposer ? dropOptimisticUser : isUnclear ? markOptimisticUnconfirmed : markOptimisticFailed;
    await bubbles.giveUp(sessionId, (session) => end(session, id, why), isCurrent);
    await report(why, isCurrent);
  };

  /** Settles when the attempt is over; failures are told to the user. Without options it is another try of a prompt that has failed. */
  return async function send(intent: IntentCapture, prompt: OutboxEntry, options?: SendOptions): Promise<void> {
    const { sessionId, clientRequestId: id } = prompt;
    const { isCurrent } = intent;
    if (ask.outbox.underWay.has(id)) return;
    ask.outbox.underWay.add(id);
    const progress: Progress = { isInComposer: options?.draftHandoff !== undefined, hasLeft: false };
    try {
      if (options === undefined) await bubbles.publishQueuedConversation(prompt, isCurrent);
      const alignment = await ask.workHistory.alignWorkBeforeSend(sessionId, intent);
      if (alignment !== 'aligned') {
        await holdBack(prompt, alignment, progress, isCurrent);
        return;
      }
      if (options !== undefined) await bubbles.publishQueuedConversation(prompt, isCurrent, options.draftHandoff);
      const isNew = await ask.outbox.keep(prompt, options?.draftHandoff);
      options?.onDurable?.();
      if (!isNew) {
        await bubbles.giveUp(sessionId, (session) => dropOptimisticUser(session, id), isCurrent);
        await report(promptTexts.sentElsewhere, isCurrent);
        return;
      }
      progress.isInComposer = false;
      const sending = (own: IntentCapture) =>
        deliver(prompt, own, () => {
          progress.hasLeft = true;
        });
      // In the order in which they were written, each with its own time.
      const acceptance = await inOrder.run(sessionId, () => act(intent.scope.directory, sending, { owner: intent.scope }));
      await conclude(prompt, acceptance, isCurrent);
    } catch (error) {
      if (isCurrent()) await fail(prompt, error, progress, isCurrent);
    } finally {
      ask.outbox.underWay.delete(id);
      ask.later.readiness.note('operation');
    }
  };
}
