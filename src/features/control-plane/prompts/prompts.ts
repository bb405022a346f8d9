// Sends prompts, at most once each: what failed or stayed unclear is sent again only by the user, under the same id.
//
//   saved ──▶ one request ──▶ taken: released as soon as that is sure
//                        ├──▶ failed: the user may send it again
//                        └──▶ unclear: asked after, never sent again
import { isAbort, tellUser } from '../../../../lib/coded-error';
import { present } from '../../../../lib/json';
import { makeId } from '../../../../lib/random';
import type { Core } from '../runtime/core';
import type { Ask } from '../runtime/services';
import { isSessionAtWork } from '../sessions/model/state/conversation';
import type { IntentCapture } from './intent-scope';
import { createIntents } from './intents';
import { createOutboxComposerMetadata } from './model/outbox-composer';
import type { OutboxEntry } from './model/outbox-entry';
import type { PromptAttachment } from './model/prompt-attachment';
import { repeatedPrompt } from './model/repeated-prompt';
import { createQueryDelivery } from './query-delivery';
import { createSend, type SendOptions } from './send';
import { createShowOutbox } from './show-outbox';
import { promptFailure, promptTexts } from './texts';
import { createTurnRequests } from './turn-requests';
import { watchUnconfirmed } from './watch-unconfirmed';

export function createPromptActions(
  core: Core,
  ask: Ask<'attachments' | 'link' | 'outbox' | 'computer' | 'reach' | 'workHistory' | 'conversations', 'conversations' | 'readiness'>,
) {
  const { computerNow, deps, domains, read, submit } = core;
  const intents = createIntents(core, ask);
  const { act, settleIntentDirectory, workspaceOf } = intents;
  const { queryUnknownPrompt, ...query } = createQueryDelivery(core, ask, intents);
  const send = createSend(core, ask, intents);

  watchUnconfirmed(core, intents, { ...query, queryUnknownPrompt });

  /** The prompt as it is saved, or the saved one that it repeats: that was never sent, or failed. */
  const write = async (
    intent: IntentCapture,
    written: Pick<OutboxEntry, 'sessionId' | 'text'> & Partial<OutboxEntry>,
  ): Promise<OutboxEntry> => {
    const { scope } = intent;
    const prompt = {
      clientRequestId: makeId(deps.platform.random, 'cr'),
      // What is not known of the computer's clock may be behind: it comes after what is there.
      ts: Math.max(computerNow(), domains.sessions.readProjection(written.sessionId)?.timeline.at(-1)?.ts ?? 0),
      ...written,
      directory: scope.directory,
      scope,
      payloadVersion: 1,
    };
    if (prompt.composer === undefined) return prompt;
    const saved = await ask.outbox.entries().catch((cause: unknown) => {
      throw tellUser(promptTexts.outboxUnreadable, { cause });
    });
    const open = saved.filter(
      ({ sessionId, clientRequestId: id }) => !ask.outbox.underWay.has(id) && !ask.outbox.hasArrived(sessionId, id),
    );
    return repeatedPrompt(intent.take(open), prompt) ?? prompt;
  };

  const tell = async (work: Promise<unknown>, fallback: string) => {
    try {
      await work;
    } catch (error) {
      if (!isAbort(error)) await submit([domains.ui.notice('prompt', promptFailure(error, fallback))]);
    }
  };

  return {
    /** Ends when the attempt is over, and answers what the user was told of it. Fails only when the draft cannot be sent as it is. */
    async sendPrompt(
      sessionId: string,
      written: string,
      attachments: readonly PromptAttachment[] = [],
      options: SendOptions = {},
    ): Promise<string | undefined> {
      const text = written.trim();
      if (text === '' && attachments.length === 0) return undefined;
      const { directory, draftHandoff, model, thinkingLevel } = options;
      const content = {
        sessionId,
        text,
        ...present({
          attachments: attachments.length === 0 ? undefined : attachments,
          queue: isSessionAtWork(read(), sessionId) ? ('steer' as const) : undefined,
          model,
          thinkingLevel,
          composer: draftHandoff && createOutboxComposerMetadata(draftHandoff),
        }),
      };
      const sending = act(directory || workspaceOf(sessionId), async (intent) => {
        await settleIntentDirectory(intent);
        await send(intent, await write(intent, content), options);
      });
      await tell(sending, promptTexts.sendFailed);
      const { notice } = read();
      return notice?.source === 'prompt' ? notice.text : undefined;
    },

    /** The user sends a prompt once more that has failed: as it was saved, under its own id. */
    async retryFailedPrompt(sessionId: string, clientRequestId: string): Promise<void> {
      const bubble = domains.sessions.readProjection(sessionId)?.optimistic.find(({ localId }) => localId === clientRequestId);
      if (bubble?.failed !== true) return;
      const sendAgain = async () => {
        const prompt = await ask.outbox.find(clientRequestId);
        const { scope, directory, payloadVersion } = prompt ?? {};
        if (prompt?.sessionId !== sessionId || scope === undefined || directory === undefined || payloadVersion !== 1)
          throw tellUser(promptTexts.entryIncomplete);
        await ask.outbox.leaveComposer(prompt);
        await act(directory, (intent) => send(intent, prompt), { owner: scope });
      };
      await tell(sendAgain(), promptTexts.retryFailed);
    },

    ...createShowOutbox(core, ask, intents),
    queryUnknownPrompt,
    ...createTurnRequests(core, ask, intents),
  };
}
