// What became of a prompt of which nothing is known: the computer is asked, and never sent it again.
import { DAY, MINUTE } from '../../../../lib/clock';
import { isAbort, tellUser } from '../../../../lib/coded-error';
import { startJob, type Job } from '../../../../lib/job';
import { lastingRead } from '../../../../lib/lasting-read';
import { canonicalUserMessageId } from '../../../../lib/sha256';
import { createSingleFlight } from '../../../../lib/single-flight';
import { isRefusal } from '../../../../lib/write-or-find';
import { outboxScopeKey } from '../core/owner-keys';
import type { Core } from '../runtime/core';
import type { Ask } from '../runtime/services';
import { applyHistoryPrepend } from '../sessions/model/projection/history-page';
import { bindOptimisticUser, dropOptimisticUser, markOptimisticFailed } from '../sessions/model/projection/optimistic-user';
import type { SessionProjection } from '../sessions/model/projection/session-projection';
import { oldestTime } from '../sessions/model/projection/timeline';
import { traceIn } from '../sessions/model/projection/trace-in';
import { applyConversationHistoryPage, asMessagesPage, PAGE_SIZE } from '../sessions/model/saved-page';
import { directoryOf } from '../sessions/model/state/conversation';
import { bubbleFor, createBubbles } from './bubbles';
import { createGiveUpFirst } from './give-up-first';
import type { IntentCapture } from './intent-scope';
import type { Intents, OnFailure } from './intents';
import { creationEntry, pendingOf } from './model/first-message';
import type { OutboxEntry } from './model/outbox-entry';
import { PENDING_ID } from './model/pending-first-message';
import { promptState, type PromptState } from './model/prompt-life';
import { promptFailure, promptTexts } from './texts';

interface Query extends Job {
  readonly intent: IntentCapture;
  readonly prompt: OutboxEntry;
}

interface Found {
  readonly sessionId: string | undefined;
  readonly state: PromptState;
  /** The session has been deleted. */
  readonly isGone?: boolean;
}

/**
 * A prompt may stand in its session earlier than it was sent, as the clocks of phone and computer differ: this is how much earlier it is
 * looked for. One that nobody has answered has mostly not arrived, so the search ends sooner.
 */
const earlierMs = ({ ack }: OutboxEntry) => (ack === undefined ? MINUTE : 2 * DAY);

export function createQueryDelivery(
  core: Core,
  ask: Ask<'outbox' | 'computer' | 'conversations'>,
  { act, ownerFor, tellFailure }: Intents,
) {
  const { computerNow, domains, read, submit } = core;
  const bubbles = createBubbles(core);
  const giveUp = createGiveUpFirst(core, ask);
  const queries = createSingleFlight<string>();
  const followed = new Set<string>();

  const firstMessage = (id: string) => {
    const { pendingFirstMessage: first } = read();
    return first?.clientRequestId === id ? first : null;
  };
  const workspace = () => read().currentWorkspacePath || read().runtimeConfig.workspacePath;

  /** As the computer sees the session now. One that is not open is looked at without being kept. */
  const readSession = async ({ intent, take }: Query, sessionId: string): Promise<SessionProjection | undefined> => {
    if (take(await ask.conversations.refreshConversation(sessionId, intent.budget))) return domains.sessions.readProjection(sessionId);
    const page = take(await ask.computer.read((_, at) => at(intent.scope.directory).loadMessages(sessionId), intent.budget));
    return applyConversationHistoryPage(undefined, { page: asMessagesPage(page), loaded: 1 }, computerNow());
  };

  const traceOf = (session: SessionProjection | undefined, { sessionId, clientRequestId: id }: OutboxEntry) =>
    traceIn(session, canonicalUserMessageId(sessionId, id), id);

  /** The prompt may lie further back than what was read. It is looked for by its id: its time does not tell whether it does. */
  const readBack = async ({ intent, prompt, isCurrent, take }: Query, known: SessionProjection | undefined) => {
    let session = known;
    while (session !== undefined && traceOf(session, prompt) === 'absent') {
      const { historyCursor: cursor, timeline } = session;
      if (cursor === null || oldestTime(timeline) < prompt.ts - earlierMs(prompt)) break;
      // Each page has its own time: on a slow line the search would never end.
      const load = () =>
        ask.computer.read((_, at) => at(intent.scope.directory).loadMessages(prompt.sessionId, { limit: PAGE_SIZE, cursor }));
      const page = asMessagesPage(take(await lastingRead(load, () => !isCurrent())));
      if (page === null) break;
      session = applyHistoryPrepend(session, page, computerNow());
    }
    return session;
  };

  const lookFor = async (query: Query): Promise<Found> => {
    const { prompt, caught } = query;
    const { clientRequestId: id, sessionId, creationArgs } = prompt;
    // Without a session it has never left the phone.
    if (sessionId === '') return { sessionId: undefined, state: 'open' };
    if (ask.outbox.traceOf(sessionId, id) === 'settled') return { sessionId, state: 'settled' };
    try {
      const session = await readSession(query, sessionId);
      const run = domains.mobileSync.cursor()?.boot ?? undefined;
      // A session that reaches further back than what was read began with its first message.
      const isLonger = traceOf(session, prompt) === 'absent' && typeof session?.historyCursor === 'string';
      if (isLonger && creationArgs !== undefined) return { sessionId, state: 'settled' };
      const trace = traceOf(await readBack(query, session), prompt);
      return { sessionId, state: promptState(prompt, { trace, isFresh: true, run }) };
    } catch (error) {
      if (!isRefusal(caught(error)) || !(await ask.conversations.isMissing(sessionId))) throw error;
      return { sessionId, state: 'open', isGone: true };
    }
  };

  const settle = async ({ intent, prompt, isCurrent, take }: Query, { sessionId, state, isGone = false }: Found) => {
    const { clientRequestId: id, creationArgs, ack } = prompt;
    if (state === 'unclear') throw tellUser(promptTexts.noReceipt);
    if (state === 'open' && creationArgs !== undefined) {
      await giveUp(pendingOf(prompt, intent.scope, promptTexts.restored), { isCurrent }, { error: promptTexts.neverArrived, isGone });
      await submit([domains.ui.takeBack('prompt', isCurrent)]);
      return;
    }
    if (sessionId !== undefined && domains.sessions.readProjection(sessionId) !== undefined) {
      const again = bubbleFor({ ...prompt, sessionId });
      const changes = {
        settled: (session: SessionProjection) => dropOptimisticUser(session, id),
        waits: (session: SessionProjection) =>
          bindOptimisticUser(again(session), id, ack?.messageId ?? canonicalUserMessageId(sessionId, id)),
        open: (session: SessionProjection) => markOptimisticFailed(again(session), id, promptTexts.neverArrived),
      };
      await bubbles.applyOptimistic(sessionId, changes[state], isCurrent);
    }
    // Nobody has to look for it again.
    if (state === 'open' && !isGone) take(await ask.outbox.disown(id));
    if (state === 'settled') take(await ask.outbox.release(id));
    else await submit([domains.ui.takeBack('prompt', isCurrent)]);
    if (state === 'waits') await ask.outbox.settleFirst(id, sessionId);
  };

  const directoryFor = (sessionId: string, id: string) =>
    firstMessage(id)?.scope.directory || directoryOf(read(), sessionId) || workspace();

  const query = async (sessionId: string, id: string, onFailure?: OnFailure): Promise<void> => {
    const first = firstMessage(id);
    let isCurrent = () => true;
    try {
      // One that is not saved any more has arrived or was given back, in another page of the browser: the computer knows.
      const unsaved = first?.status === 'unconfirmed' ? { ...creationEntry(first), sessionId: first.sessionId ?? '' } : undefined;
      const prompt = (await ask.outbox.find(id)) ?? unsaved;
      await act(prompt?.directory || directoryFor(sessionId, id), async (intent) => {
        isCurrent = () => intent.isCurrent() && !intent.controller.signal.aborted;
        const job = startJob(isCurrent, 'intent_scope_cancelled');
        if (prompt === undefined) {
          // Whoever has asked before has seen to a first message.
          if (first === null) throw tellUser(promptTexts.entryGone);
          return;
        }
        if (prompt.scope === undefined || outboxScopeKey(prompt.scope) !== outboxScopeKey(intent.scope))
          throw tellUser(promptTexts.otherOwner);
        if (sessionId !== PENDING_ID && prompt.sessionId !== '' && prompt.sessionId !== sessionId) return;

        const asked = { ...job, intent, prompt };
        await settle(asked, await lookFor(asked));
      });
    } catch (error) {
      if (isAbort(error)) return;
      await tellFailure('prompt', promptFailure(error, promptTexts.queryFailed), isCurrent, onFailure);
    }
  };

  const requestKey = (sessionId: string, id: string) => JSON.stringify([ownerFor(directoryFor(sessionId, id)), id]);

  return {
    /**
     * Finds out what has become of prompts that waited at the computer, also in sessions that are not open: each is in its session by now,
     * or was lost with the computer's program. One answer is enough for each run of that program.
     */
    async followWaiting(): Promise<void> {
      const run = domains.mobileSync.cursor()?.boot;
      for (const prompt of await ask.outbox.entries().catch(() => [])) {
        const { clientRequestId: id, ack, answeredBy } = prompt;
        const name = `${run} ${id}`;
        if (ack === undefined || followed.has(name)) continue;
        followed.add(name);
        const look = async (intent: IntentCapture) => {
          // Whoever sees an unclear one asks after it: until another run speaks than now.
          if (ack.status === 'acceptance_unknown') {
            if (answeredBy === undefined) await ask.outbox.acknowledge(id, ack, intent.controller.signal);
            return;
          }
          // Right after a start the phone does not know yet which run answers. That one may have ended since.
          const asked = { ...startJob(intent.isCurrent, 'intent_scope_cancelled'), intent, prompt: { answeredBy: '', ...prompt } };
          const found = await lookFor(asked);
          if (found.state !== 'waits') await settle(asked, found);
        };
        // Somebody else's waits for its owner, and whoever got no answer asks again.
        await act(prompt.directory ?? '', look, { owner: prompt.scope }).catch(() => followed.delete(name));
      }
    },

    /** Names one question to one owner. */
    requestKey,
    /** `sessionId` may be `PENDING_ID`. */
    queryUnknownPrompt: (sessionId: string, id: string, onFailure?: OnFailure): Promise<void> =>
      queries.join(requestKey(sessionId, id), () => ask.outbox.alone(id, () => query(sessionId, id, onFailure))),
  };
}
export type QueryDelivery = ReturnType<typeof createQueryDelivery>;
