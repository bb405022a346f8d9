import { outboxScopeKey } from '../core/owner-keys';
import type { Ask } from '../runtime/services';
import type { Intents } from './intents';
import { pendingOf } from './model/first-message';
import type { PendingFirstMessage } from './model/pending-first-message';
import { promptTexts } from './texts';

/** First messages for any workspace of the computer of which nobody knows what has become of them, the oldest first. */
export const createOpenFirst =
  ({ outbox }: Ask<'outbox'>, { currentScope }: Pick<Intents, 'currentScope'>) =>
  async (): Promise<readonly PendingFirstMessage[]> =>
    (await outbox.entries())
      .flatMap((entry) => {
        const { clientRequestId: id, ack, creationArgs, scope, payloadVersion } = entry;
        if (creationArgs === undefined || scope === undefined || payloadVersion !== 1 || outbox.underWay.has(id)) return [];
        const isOwn = outboxScopeKey(scope) === outboxScopeKey(currentScope(creationArgs.workspace));
        const isOpen = ack === undefined || ack.status === 'acceptance_unknown';
        return isOwn && isOpen ? pendingOf(entry, scope, promptTexts.restored) : [];
      })
      .sort((a, b) => a.since - b.since);
