// What became of a prompt of which nothing is known: the computer is asked, and never sent it again.
import { deviceCopy } from '../core/copy/copy';
import { isAbort, tellUser } from '../../../../lib/coded-error';
import { fieldsOf, isName } from '../../../../lib/json';
import { startJob, type Job } from '../../../../lib/job';
import { canonicalUserMessageId } from '../../../../lib/sha256';
import { createSingleFlight } from '../../../../lib/single-flight';
import { failureCode } from '../clients/model/failure-code';
import { outboxScopeKey } from '../core/owner-keys';
import type { Core } from '../runtime/core';
import type { Ask } from '../runtime/services';
import { emptyView, isViewInput, reduceView, requestIsConfirmed } from '../sessions/model/projection/canonical-view';
import { dropOptimisticUser, markOptimisticFailed } from '../sessions/model/projection/optimistic-user';
import { directoryOf } from '../sessions/model/state/conversation';
import { bubbleFor, createBubbles } from './bubbles';
import type { Intent } from './intent-scope';
import type { Intents } from './intents';
import type { OutboxEntry } from './model/outbox-entry';
import { PENDING_ID } from './model/pending-first-message';
import { promptFailure, promptTexts } from './texts';

/** "unheard": the computer knows nothing of it. */
type Fate = 'arrived' | 'unheard' | 'unknown';

interface Query extends Job {
  readonly intent: Intent;
  readonly prompt: OutboxEntry;
}

export function createQueryDelivery(core: Core, ask: Ask<'outbox' | 'computer' | 'conversations'>, { act, ownerFor }: Intents) {
  const { domains, read, submit } = core;
  const bubbles = createBubbles(core);
  const queries = createSingleFlight<string>();

  const firstMessage = (id: string) => {
    const { pendingFirstMessage: first } = read();
    return first?.clientRequestId === id ? first : null;
  };
  const workspace = () => read().currentWorkspacePath || read().runtimeConfig.workspacePath;

  /** The session that the computer has made for a first message; undefined when it has heard of none. */
  const findSession = async ({ intent, prompt, take, caught, isCurrent }: Query): Promise<string | undefined> => {
    const { clientRequestId: id } = prompt;
    try {
      const reply = await ask.computer.read(
        (_, at) => at(intent.scope.directory).getSessionRequest(id, intent.controller.signal),
        intent.budget,
      );
      const { status, clientRequestId = id, sessionId } = fieldsOf(take(reply));
      if (status !== 'accepted' || clientRequestId !== id || !isName(sessionId)) throw tellUser(promptTexts.noReceipt);
      await submit([domains.prompt.sessionCreated(id, intent.scope, sessionId, isCurrent)]);
      return sessionId;
    } catch (error) {
      const { status } = fieldsOf(caught(error));
      if (status !== 404 && status !== 405) throw error;
      const code = failureCode(error);
      if (code !== undefined && code !== 'mobile.route_not_allowed' && !code.startsWith('http_')) return undefined;
      throw tellUser(promptTexts.queryUnsupported, { cause: error });
    }
  };

  /** As the computer sees the session now. One that is not open is looked at without being kept. */
  const readView = async ({ intent, take }: Query, sessionId: string) => {
    if (take(await ask.conversations.refreshConversation(sessionId, intent.budget)))
      return domains.sessions.readProjection(sessionId)?.canonicalView;
    const page = await ask.computer.read((_, at) => at(intent.scope.directory).loadMessages(sessionId), intent.budget);
    const { view } = fieldsOf(take(page));
    return isViewInput(view) ? reduceView(emptyView(), view) : undefined;
  };

  const fateIn = async (query: Query, sessionId: string): Promise<Fate> => {
    const { clientRequestId: id } = query.prompt;
    if (ask.outbox.isConfirmed(sessionId, id)) return 'arrived';
    const view = await readView(query, sessionId);
    const messageId = canonicalUserMessageId(sessionId, id);
    if (requestIsConfirmed(view, messageId, id)) return 'arrived';
    return view?.ready === true && !view.receipts.has(messageId) ? 'unheard' : 'unknown';
  };

  const settle = async (query: Query, sessionId: string | undefined, fate: Fate) => {
    const { intent, prompt, isCurrent, take } = query;
    const { clientRequestId: id, ack, creationArgs } = prompt;
    const hasBubble = sessionId !== undefined && domains.sessions.readProjection(sessionId) !== undefined;
    if (fate === 'arrived') {
      if (hasBubble) await bubbles.change(sessionId, (session) => dropOptimisticUser(session, id), isCurrent);
      take(await ask.outbox.release(id));
    } else if (fate === 'unheard' && ack === undefined && creationArgs !== undefined) {
      // It was never sent, or never came through: the user may send it now.
      const { original } = deviceCopy().deliveryActions;
      await submit([domains.prompt.failed(id, intent.scope, original, sessionId, isCurrent), domains.ui.takeBack('prompt', isCurrent)]);
      if (hasBubble)
        await bubbles.change(sessionId, (session) => markOptimisticFailed(bubbleFor({ ...prompt, sessionId })(session), id), isCurrent);
    } else throw new Error(sessionId === undefined ? promptTexts.noReceiptYet : promptTexts.noReceipt);
  };

  const query = async (sessionId: string, id: string, directory: string): Promise<void> => {
    const first = firstMessage(id);
    const isInWorkspace = () => !first?.scope.directory || ['', first.scope.directory].includes(workspace());
    let isCurrent = isInWorkspace;
    try {
      await act(directory, async (intent) => {
        isCurrent = () => intent.isCurrent() && !intent.controller.signal.aborted && isInWorkspace();
        const job = startJob(isCurrent, 'intent_scope_cancelled');
        const prompt = job.take(await ask.outbox.find(id));
        if (prompt === undefined) {
          if (first === null) throw tellUser(promptTexts.entryGone);
          await ask.outbox.release(id);
          return;
        }
        if (prompt.scope === undefined || outboxScopeKey(prompt.scope) !== outboxScopeKey(intent.scope))
          throw tellUser(promptTexts.otherOwner);
        if (sessionId !== PENDING_ID && prompt.sessionId !== '' && prompt.sessionId !== sessionId) return;

        const asked = { ...job, intent, prompt };
        const found = first?.sessionId ?? (prompt.sessionId || (await findSession(asked)));
        await settle(asked, found, found === undefined ? 'unheard' : await fateIn(asked, found));
      });
    } catch (error) {
      if (!isAbort(error)) await submit([domains.ui.notice('prompt', promptFailure(error, promptTexts.queryFailed), 'failure', isCurrent)]);
    }
  };

  const directoryFor = (sessionId: string, id: string) =>
    firstMessage(id)?.scope.directory || directoryOf(read(), sessionId) || workspace();
  const keyFor = (sessionId: string, id: string) => JSON.stringify([ownerFor(directoryFor(sessionId, id)), id]);

  return {
    /** Names one question to one owner. */
    keyFor,
    /** `sessionId` may be `PENDING_ID`. */
    queryUnknownPrompt: (sessionId: string, id: string): Promise<void> =>
      queries.join(keyFor(sessionId, id), () => query(sessionId, id, directoryFor(sessionId, id))),
  };
}
export type QueryDelivery = ReturnType<typeof createQueryDelivery>;
