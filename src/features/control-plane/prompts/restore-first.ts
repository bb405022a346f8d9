// After the app has started, the newest first message that was left unfinished shows again, and the computer is asked what became
// of it.
import { outboxScopeKey } from '../core/owner-keys';
import type { Core } from '../runtime/core';
import type { Ask } from '../runtime/services';
import type { Intents } from './intents';
import { pendingOf } from './model/first-message';
import type { OutboxEntry } from './model/outbox-entry';
import { promptTexts } from './texts';

/** `underWay` holds the messages that are being sent now. */
export function restoreFirstMessage(core: Core, ask: Ask<'outbox'>, { currentScope }: Intents, underWay: ReadonlySet<string>): void {
  const { domains, read, submit, subscribe, cacheOwner, authentication } = core;

  const restorePendingCreation = async () => {
    const [owner, login] = [cacheOwner(), authentication.read()];
    const isAwaited = () => owner === cacheOwner() && login === authentication.read() && read().pendingFirstMessage === null;
    if (owner === null || !isAwaited()) return;
    try {
      const isOpen = ({ clientRequestId, ack, creationArgs, scope, payloadVersion }: OutboxEntry) =>
        !underWay.has(clientRequestId) &&
        creationArgs !== undefined &&
        scope !== undefined &&
        payloadVersion === 1 &&
        (ack === undefined || ack.status === 'acceptance_unknown') &&
        outboxScopeKey(scope) === outboxScopeKey(currentScope(creationArgs.workspace));
      const [newest] = (await ask.outbox.entries()).filter(isOpen).sort((a, b) => b.ts - a.ts);
      if (newest?.scope === undefined) return;
      await submit([domains.prompt.restore(pendingOf(newest, newest.scope, promptTexts.restored), isAwaited)]);
    } catch {
      await submit([domains.ui.notice('prompt', promptTexts.outboxUnreadable, 'failure', isAwaited)]);
    }
  };

  subscribe((state, before) => {
    const isSame = state.runtimeConfig.deviceId === before.runtimeConfig.deviceId && state.accountUser === before.accountUser;
    const isOver = before.pendingFirstMessage !== null && state.pendingFirstMessage === null;
    if (!isSame || isOver) void restorePendingCreation();
  });
}
