// Brings a saved prompt to the computer: one request, whatever becomes of it.
import { tellUser } from '../../../../lib/coded-error';
import { fieldsOf } from '../../../../lib/json';
import { bindRequestBudget, DEFAULT_REQUEST_TIMEOUT_MS, RequestBudget } from '../../../../lib/request-budget';
import { isRefusal } from '../../../../lib/write-or-find';
import { canReleasePromptPayload, type PromptAcceptance } from '../../../../shared/agent-contract/prompt-acceptance';
import { pcEntryMeter } from '../account/model/pc-entry-meter';
import { withWorkspacePath } from '../core/runtime-config';
import type { Core } from '../runtime/core';
import type { Ask } from '../runtime/services';
import type { IntentCapture } from './intent-scope';
import { placeOf } from './model/file-place';
import type { OutboxEntry } from './model/outbox-entry';
import type { PromptAttachment } from './model/prompt-attachment';
import { readPromptReply } from './model/prompt-reply';
import { createRequireNetwork } from './require-network';
import { promptTexts } from './texts';

/** Somebody keeps it until the prompt comes, and may forget it. */
const liesElsewhere = (attachment: PromptAttachment) => !['phone', 'prompt'].includes(placeOf(attachment) ?? '');

/** No credits, too long. */
const OTHER_REASONS: readonly unknown[] = [402, 413];

/** Answers what the computer has said; undefined when it has taken the prompt without a word. */
type Deliver = (prompt: OutboxEntry, intent: IntentCapture, onIssue?: () => void) => Promise<PromptAcceptance | undefined>;

export function createDeliver(core: Core, ask: Ask<'attachments' | 'computer' | 'conversations' | 'outbox' | 'reach'>): Deliver {
  const { calls, clock, domains, read, submit } = core;
  const requireNetwork = createRequireNetwork(core, ask);

  return async function deliverPromptIntent(prompt, intent, onIssue = () => undefined) {
    const { sessionId, clientRequestId, text, queue, model, thinkingLevel } = prompt;
    await requireNetwork(intent);
    const { scope, controller } = intent;
    const nameFiles = (isForgotten = false) => ask.attachments.nameFiles(prompt, controller.signal, isForgotten);
    const post = async (attachments: readonly PromptAttachment[], budget: RequestBudget) => {
      const goesToCloud = attachments.some((attachment) => placeOf(attachment) === 'cloud');
      if (goesToCloud && read().accountAccessToken === null) throw tellUser(promptTexts.accountChanged);
      return ask.computer.send((_, at) => {
        onIssue();
        pcEntryMeter.hit('execution');
        const options = { clientRequestId, signal: controller.signal, attachments, queue, model, thinkingLevel };
        if (!goesToCloud) return at(scope.directory).sendPromptRich(sessionId, text, options);
        const { runtimeConfig, accountAccessToken } = read();
        // The account's own token: the computer's home network has another one.
        const config = withWorkspacePath(bindRequestBudget(runtimeConfig, budget), scope.directory);
        return calls.computer.sendPromptRich(config, accountAccessToken ?? '', sessionId, text, options);
      }, budget);
    };
    const reply = intent.take(
      await post(await nameFiles(), intent.budget).catch(async (error: unknown) => {
        // How it is refused that a file is forgotten is everybody's own affair.
        const mayLackFiles =
          prompt.attachments?.some(liesElsewhere) && isRefusal(error) && !OTHER_REASONS.includes(fieldsOf(error)['status']);
        if (!mayLackFiles || (await ask.conversations.isMissing(sessionId).catch(() => false))) throw error;
        // The computer has nothing of this prompt yet, so the names may be new ones. Large files take longer than the prompt may.
        const attachments = await nameFiles(true);
        const budget = new RequestBudget(clock, DEFAULT_REQUEST_TIMEOUT_MS, [controller.signal]);
        return post(attachments, budget).finally(() => {
          budget.dispose();
        });
      }),
    );
    const acceptance = readPromptReply(reply, clientRequestId);
    if (acceptance === undefined || canReleasePromptPayload(acceptance)) await ask.outbox.release(clientRequestId);
    else {
      await ask.outbox.acknowledge(clientRequestId, acceptance, controller.signal);
      if (acceptance.status !== 'acceptance_unknown') await ask.outbox.settleFirst(clientRequestId, sessionId);
    }
    intent.take(undefined);
    if (acceptance !== undefined) {
      // Without a word on stops, the answer ends the chain of those before it.
      const endsChain = acceptance.status !== 'acceptance_unknown';
      await submit([
        domains.interaction.acceptedStop(sessionId, acceptance['stopEpisode'], endsChain, intent.isCurrent),
        ...(endsChain ? [domains.ui.takeBack('prompt', intent.isCurrent)] : []),
      ]);
    }
    return acceptance;
  };
}
