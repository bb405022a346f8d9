// First messages that an end of the app has cut off, or that nobody has answered. Their words are never lost sight of:
//
//   without a session ──▶ it has never left the phone: it is back where it was written
//   in a session      ──▶ the newest shows again, and the computer is asked after each of them until it says
import { isHealthy } from '../connection/model/how-connected';
import type { RuntimeData } from '../core/state';
import type { Core } from '../runtime/core';
import type { Ask } from '../runtime/services';
import { createGiveUpFirst } from './give-up-first';
import type { Intents } from './intents';
import { PENDING_ID } from './model/pending-first-message';
import { createOpenFirst } from './open-first';
import { promptTexts } from './texts';

const AGAIN_MS = 15_000;

/** The result has somebody look in a while, as after an attempt that may have ended without an answer. */
export function lookAfterFirstMessages(core: Core, ask: Ask<'link' | 'outbox' | 'prompts'>, intents: Intents): () => void {
  const { domains, read, submit, subscribe, cacheOwner, authentication } = core;
  const { prompt, ui } = domains;
  const giveUp = createGiveUpFirst(core, ask);
  const openFirst = createOpenFirst(ask, intents);
  let cancelNext = () => undefined as void;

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
      const unsent = async () => (await openFirst()).filter(({ sessionId }) => sessionId === undefined);
      for (const { clientRequestId: id } of await unsent())
        await ask.outbox.alone(id, async () => {
          const message = (await unsent()).find(({ clientRequestId }) => clientRequestId === id);
          if (message !== undefined && isCurrent()) await giveUp(message, { isCurrent }, { error: promptTexts.neverArrived });
        });
      const inSessions = await openFirst();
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
  });
  return lookLater;
}
