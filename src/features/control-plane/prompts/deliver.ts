// Brings a saved prompt to the computer: one request, whatever becomes of it.
import { tellUser } from '../../../../lib/coded-error';
import { fieldsOf } from '../../../../lib/json';
import { bindRequestBudget } from '../../../../lib/request-budget';
import { canReleasePromptPayload, type PromptAcceptance } from '../../../../shared/agent-contract/prompt-acceptance';
import { pcEntryMeter } from '../account/model/pc-entry-meter';
import { directRefusal } from '../assets/model/way-words';
import { failureCode } from '../clients/model/failure-code';
import { withWorkspacePath } from '../core/runtime-config';
import type { Core } from '../runtime/core';
import type { Ask } from '../runtime/services';
import type { IntentCapture } from './intent-scope';
import type { OutboxEntry } from './model/outbox-entry';
import { type PromptAttachment, toPromptAttachment } from './model/prompt-attachment';
import { readPromptReply } from './model/prompt-reply';
import { isInCloud, refusedAttachments } from './model/refused-attachments';
import { isStagingRef } from './model/small-prompt-image';
import { createRequireNetwork } from './require-network';
import { promptTexts } from './texts';

const isOnComputer = (attachment: PromptAttachment) => 'stagingRef' in attachment && isStagingRef(attachment.stagingRef);

/** Answers what the computer has said; undefined when it has taken the prompt without a word. */
type Deliver = (prompt: OutboxEntry, intent: IntentCapture, onIssue?: () => void) => Promise<PromptAcceptance | undefined>;

export function createDeliver(core: Core, ask: Ask<'attachments' | 'computer' | 'outbox' | 'reach'>): Deliver {
  const { calls, captureAssetScope, domains, read, submit } = core;
  const requireNetwork = createRequireNetwork(core, ask);

  const directRefusalNow = () => directRefusal(captureAssetScope().road, read().networkType);
  /** The road may have changed since it was saved: a small picture that it names on the computer goes in it then. */
  const attachmentsFor = async ({ attachments = [], composer }: OutboxEntry, signal: AbortSignal): Promise<readonly PromptAttachment[]> => {
    if (composer === undefined || !attachments.some(isOnComputer) || directRefusalNow() === undefined) return attachments;
    const { stageUnsentDraftAttachment } = ask.attachments;
    return Promise.all(
      attachments.map(async (attachment, at) => {
        const file = composer.attachments[at];
        if (file === undefined || !isOnComputer(attachment)) return attachment;
        return toPromptAttachment(await stageUnsentDraftAttachment(file, composer.ownerKey, { signal }));
      }),
    );
  };
  const requireCarrier = (attachments: readonly PromptAttachment[]) => {
    const refusal = refusedAttachments(attachments);
    if (refusal !== undefined) throw tellUser(refusal);
    const lacking = attachments.some(isOnComputer) ? directRefusalNow() : undefined;
    if (lacking !== undefined) throw tellUser(lacking);
    if (attachments.some(isInCloud) && read().accountAccessToken === null) throw tellUser(promptTexts.accountChanged);
  };

  return async function deliverPromptIntent(prompt, intent, onIssue = () => undefined) {
    const { sessionId, clientRequestId, text, queue, model, thinkingLevel } = prompt;
    await requireNetwork(intent);
    const { budget, scope, controller } = intent;
    const attachments = await attachmentsFor(prompt, controller.signal);
    requireCarrier(attachments);
    const post = (sent = attachments) =>
      ask.computer.send((_, at) => {
        onIssue();
        pcEntryMeter.hit('execution');
        const options = { clientRequestId, signal: controller.signal, attachments: sent, queue, model, thinkingLevel };
        const { runtimeConfig, accountAccessToken } = read();
        if (!attachments.some(isInCloud)) return at(scope.directory).sendPromptRich(sessionId, text, options);
        // The account's own token: the computer's home network has another one.
        const config = withWorkspacePath(bindRequestBudget(runtimeConfig, budget), scope.directory);
        return calls.computer.sendPromptRich(config, accountAccessToken ?? '', sessionId, text, options);
      }, budget);
    const reply = intent.take(
      await post().catch(async (error: unknown) => {
        // How a computer calls a file that it has forgotten is its own affair; a session that is gone has a name.
        const isForgotten = fieldsOf(error)['status'] === 404 && failureCode(error) !== 'session.not_found';
        const files = isForgotten ? (prompt.composer?.attachments ?? []) : [];
        if (files.length === 0) throw error;
        const names = await ask.attachments.stageAgain(files, controller.signal);
        // It has nothing of this prompt yet, so the names may be new ones.
        return post(
          attachments.map((attachment, at) => ('stagingRef' in attachment && names[at] ? { stagingRef: names[at] } : attachment)),
        );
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
