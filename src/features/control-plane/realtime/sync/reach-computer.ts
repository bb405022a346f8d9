// Brings the app's state up to a point in the computer's events by reading it, and has the ledger go on from there.
import { wait } from '../../../../../lib/clock';
import { codedError } from '../../../../../lib/coded-error';
import type { RequestBudget } from '../../../../../lib/request-budget';
import type { Core, Reading } from '../../runtime/core';
import type { Ask } from '../../runtime/services';
import { SESSION_MS } from './sync';

export type ReachComputer = (job: Reading, options?: { readonly force?: boolean; readonly budget?: RequestBudget }) => Promise<void>;

export function createReachComputer(
  { clock, domains, eventScope, read }: Core,
  ask: Ask<'sync' | 'ledger' | 'conversations' | 'checkpoints'>,
): ReachComputer {
  /** Older computers do not say up to which event a read goes: it goes at least as far as they had told before. */
  const readOlder = async (job: Reading, budget: RequestBudget | undefined) => {
    const { boot = null, advertisedHead = 0 } = domains.mobileSync.cursor()?.consumer.status() ?? {};
    const { activeSessionId: id } = read();
    const session = id === null ? Promise.resolve() : ask.conversations.refreshConversation(id);
    const isRead = await ask.conversations.refreshConversations(budget === undefined ? {} : { budget });
    if (!job.take(isRead)) throw codedError('realtime_snapshot_incomplete');
    // The session has its chance. What is long in coming, or cannot be read, holds up nothing else.
    job.take(await Promise.race([session, wait(clock, SESSION_MS, job.signal)]));
    return boot === null ? undefined : { boot, scope: eventScope(), seq: advertisedHead };
  };

  return async (job, { force = true, budget } = {}) => {
    const reached = domains.mobileSync.isModern()
      ? job.take(await ask.sync.syncMobileState({ force, budget }))
      : await readOlder(job, budget);
    if (reached === null) throw codedError('realtime_snapshot_incomplete');
    // Nobody has to vouch for a ledger without a hole: the line brings it there.
    const hasHole = () => domains.mobileSync.cursor()?.consumer.status().degraded !== false;
    if (reached !== undefined && !ask.ledger.restoreCheckpoint(reached) && hasHole()) throw codedError('mobile_checkpoint_effects_pending');
  };
}
