// Sends prompts, at most once each: what failed or stayed unclear is sent again only by the user, under the same id.
//
//   saved ──▶ one request ──▶ taken: released as soon as that is sure
//                        ├──▶ failed: the user may send it again
//                        └──▶ unclear: asked after, never sent again
import { isAbort } from '../../../../lib/coded-error';
import { type Optional, present } from '../../../../lib/json';
import { makeId } from '../../../../lib/random';
import type { ModelSelection } from '../../../../shared/agent-contract/mobile-sync/catalog';
import { CONNECTION_COPY } from '../connection/model/connection-copy';
import { deviceConnectionLocale } from '../connection/model/connection-path-view';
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
import type { Intent } from './intent-scope';
import { createIntents } from './intents';
import type { DraftHandoff } from './model/draft-handoff';
import { createOutboxComposerMetadata } from './model/outbox-composer';
import type { OutboxEntry } from './model/outbox-entry';
import type { PromptAttachment } from './model/prompt-attachment';
import { repeatedPrompt } from './model/repeated-prompt';
import { createQueryDelivery } from './query-delivery';
import { createShowOutbox } from './show-outbox';
import { promptFailure, promptTexts } from './texts';
import { createTurnRequests } from './turn-requests';
import { watchUnconfirmed } from './watch-unconfirmed';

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

/** Why a prompt has to wait, as a name in the connection's copy. */
const unaligned = { timeout: 'alignmentTimeout', account_changed: 'alignmentOwner', failed: 'alignmentFailure' } as const;

export type Prompts = ReturnType<typeof createPrompts>;

export function createPrompts(
  core: Core,
  ask: Ask<'link' | 'recovery' | 'outbox' | 'computer' | 'workHistory' | 'conversations', 'conversations' | 'readiness'>,
) {
  const { clock, deps, domains, read, submit } = core;
  const intents = createIntents(core, ask);
  const { act, findWorkspace, workspaceOf } = intents;
  const bubbles = createBubbles(core);
  const deliver = createDeliver(core, ask);
  const { queryUnknownPrompt, ...query } = createQueryDelivery(core, ask, intents);
  /** The prompts that are being sent now. */
  const underWay = new Set<string>();

  watchUnconfirmed(core, intents, { ...query, queryUnknownPrompt });

  const report = (text: string, guard?: () => boolean) => submit([domains.ui.notice('prompt', text, 'failure', guard)]);

  /** Ends when the attempt is over. Its failures are told to the user. Without options a prompt goes out again that has failed. */
  const send = async (intent: Intent, prompt: OutboxEntry, options?: SendOptions): Promise<void> => {
    const { sessionId, clientRequestId: id } = prompt;
    const { isCurrent } = intent;
    if (underWay.has(id)) return;
    underWay.add(id);
    /** Until it is saved, the text stands in the composer. */
    let isInComposer = options?.draftHandoff !== undefined;
    try {
      if (options === undefined) await bubbles.show(prompt, isCurrent);
      const alignment = await ask.workHistory.align(sessionId, intent);
      if (alignment !== 'aligned') {
        // The draft stays: sent again unchanged, it goes out as this very prompt.
        await ask.outbox.keep(prompt);
        if (options === undefined) await bubbles.giveUp(sessionId, (session) => markOptimisticFailed(session, id), isCurrent);
        await report(CONNECTION_COPY[deviceConnectionLocale()].workHistory[unaligned[alignment]], isCurrent);
        return;
      }
      if (options !== undefined) await bubbles.show(prompt, isCurrent);
      await ask.outbox.keep(prompt, options?.draftHandoff);
      isInComposer = false;
      options?.onDurable?.();
      const acceptance = await deliver(prompt, intent);
      if (acceptance?.status === 'acceptance_unknown') {
        await bubbles.change(sessionId, (session) => markOptimisticUnconfirmed(session, id), isCurrent);
        await report(promptTexts.unconfirmed, isCurrent);
      } else {
        await bubbles.change(sessionId, (session) => bindOptimisticUser(session, id, acceptance?.messageId), isCurrent);
        deps.diagnostics.telemetry.markLinkSeg('first_user_op');
        ask.later.conversations.refreshConversation(sessionId);
      }
    } catch (error) {
      if (!isCurrent()) return;
      if (ask.outbox.isConfirmed(sessionId, id)) {
        await ask.outbox.release(id);
        return;
      }
      const end = isInComposer ? dropOptimisticUser : markOptimisticFailed;
      await bubbles.giveUp(sessionId, (session) => end(session, id), isCurrent);
      await report(promptFailure(error, promptTexts.sendFailed), isCurrent);
    } finally {
      underWay.delete(id);
      ask.later.readiness.note('operation');
    }
  };

  const isBusy = (sessionId: string) =>
    read().conversations.some(({ id, status }) => id === sessionId && (status === 'running' || status === 'queued'));

  /** The prompt as it is saved, or the saved one that it repeats: that was never sent, or failed. */
  const write = async (intent: Intent, written: Pick<OutboxEntry, 'sessionId' | 'text'> & Partial<OutboxEntry>): Promise<OutboxEntry> => {
    const { scope } = intent;
    const prompt = {
      clientRequestId: makeId(deps.platform.random, 'cr'),
      ts: clock.wall(),
      ...written,
      directory: scope.directory,
      scope,
      payloadVersion: 1,
    };
    if (prompt.composer === undefined) return prompt;
    const saved = await ask.outbox.entries().catch((cause: unknown) => {
      throw new Error(promptTexts.savedUnreadable, { cause });
    });
    const open = saved.filter(({ sessionId, clientRequestId: id }) => !underWay.has(id) && !ask.outbox.isConfirmed(sessionId, id));
    return repeatedPrompt(intent.take(open), prompt) ?? prompt;
  };

  const tell = async (work: Promise<unknown>, fallback: string) => {
    try {
      await work;
    } catch (error) {
      if (!isAbort(error)) await report(promptFailure(error, fallback));
    }
  };

  return {
    /** Ends when the attempt is over, and tells the user what went wrong. Fails only when the draft cannot be sent as it is. */
    async sendPrompt(
      sessionId: string,
      written: string,
      attachments: readonly PromptAttachment[] = [],
      options: SendOptions = {},
    ): Promise<void> {
      const text = written.trim();
      if (text === '' && attachments.length === 0) return;
      const { directory, draftHandoff, model, thinkingLevel } = options;
      const content = {
        sessionId,
        text,
        ...present({
          attachments: attachments.length === 0 ? undefined : attachments,
          queue: isBusy(sessionId) ? ('steer' as const) : undefined,
          model,
          thinkingLevel,
          composer: draftHandoff && createOutboxComposerMetadata(draftHandoff),
        }),
      };
      ask.recovery.beginEpisode();
      const sending = act(directory || workspaceOf(sessionId), async (intent) => {
        await findWorkspace(intent);
        await send(intent, await write(intent, content), options);
      });
      await tell(sending, promptTexts.sendFailed);
    },

    /** The user sends a prompt once more that has failed: as it was saved, under its own id. */
    async retryFailedPrompt(sessionId: string, clientRequestId: string): Promise<void> {
      const bubble = domains.sessions.readProjection(sessionId)?.optimistic.find(({ localId }) => localId === clientRequestId);
      if (bubble?.failed !== true) return;
      ask.recovery.beginEpisode();
      const sendAgain = async () => {
        const prompt = await ask.outbox.find(clientRequestId);
        const { scope, directory, payloadVersion } = prompt ?? {};
        if (prompt?.sessionId !== sessionId || scope === undefined || directory === undefined || payloadVersion !== 1)
          throw new Error(promptTexts.entryIncomplete);
        await act(directory, (intent) => send(intent, prompt), { owner: scope });
      };
      await tell(sendAgain(), promptTexts.retryFailed);
    },

    ...createShowOutbox(core, ask, intents),
    queryUnknownPrompt,
    ...createTurnRequests(core, ask, intents),
  };
}
