// First messages that an end of the app has cut off, or that nobody has answered. Their words are never lost sight of:
//
//   without a session ──▶ it has never left the phone: it is back where it was written
//   in a session      ──▶ the newest shows again, and the computer is asked after each of them until it says
import { isHealthy } from '../connection/model/healthy-road';
import { outboxScopeKey } from '../core/owner-keys';
import type { RuntimeData } from '../core/state';
import type { Core } from '../runtime/core';
import type { Ask } from '../runtime/services';
import { createGiveUpFirst } from './give-up-first';
import type { Intents } from './intents';
import { pendingOf } from './model/first-message';
import type { OutboxEntry } from './model/outbox-entry';
import { PENDING_ID } from './model/pending-first-message';
import { promptTexts } from './texts';

const AGAIN_MS = 15_000;

export function lookAfterFirstMessages(core: Core, ask: Ask<'link' | 'outbox' | 'prompts'>, { currentScope }: Intents): void {
  const { domains, read, submit, subscribe, cacheOwner, authentication } = core;
  const { prompt, ui } = domains;
  const giveUp = createGiveUpFirst(core, ask);
  let cancelNext = () => undefined as void;

  const isOpen = ({ clientRequestId, ack, creationArgs, scope, payloadVersion }: OutboxEntry) =>
    !ask.outbox.underWay.has(clientRequestId) &&
    creationArgs !== undefined &&
    scope !== undefined &&
    payloadVersion === 1 &&
    (ack === undefined || ack.status === 'acceptance_unknown') &&
    outboxScopeKey(scope) === outboxScopeKey(currentScope(creationArgs.workspace));

  const lookLater = () => {
    cancelNext();
    cancelNext = ask.link.scheduleOwned(() => void look(), AGAIN_MS);
  };

  const look = async () => {
    cancelNext();
    const [owner, login] = [cacheOwner(), authentication.read()];
    const isCurrent = () => owner === cacheOwner() && login === authentication.read();
    if (owner === null) return;
    try {
      const open = async () =>
        (await ask.outbox.entries())
          .filter(isOpen)
          .flatMap((entry) => (entry.scope === undefined ? [] : pendingOf(entry, entry.scope, promptTexts.restored)))
          .sort((a, b) => a.since - b.since);
      for (const message of await open())
        if (message.sessionId === undefined && isCurrent()) await giveUp(message, { isCurrent }, { error: promptTexts.neverArrived });
      const inSessions = await open();
      const newest = inSessions.at(-1);
      if (newest === undefined || !isCurrent()) return;
      await submit([prompt.restore(newest, isCurrent)]);
      if (isHealthy(read()))
        for (const { sessionId = PENDING_ID, clientRequestId: id } of inSessions)
          await ask.prompts.queryUnknownPrompt(sessionId, id, () => undefined);
      if (isCurrent()) lookLater();
    } catch {
      await submit([ui.notice('prompt', promptTexts.outboxUnreadable, 'failure', isCurrent)]);
    }
  };

  subscribe((state: RuntimeData, before) => {
    const isSame = state.runtimeConfig.deviceId === before.runtimeConfig.deviceId && state.accountUser === before.accountUser;
    const isOver = before.pendingFirstMessage !== null && state.pendingFirstMessage === null;
    if (!isSame || isOver || (isHealthy(state) && !isHealthy(before))) void look();
    else if (state.pendingFirstMessage !== before.pendingFirstMessage && state.pendingFirstMessage?.status === 'unconfirmed') lookLater();
  });
}
