// Whether a bootstrap answers what was asked.
import { codedError } from '../../../../../lib/coded-error';
import { fieldsOf } from '../../../../../lib/json';
import type { MobileBootstrap } from '../../../../../shared/agent-contract/mobile-sync/bootstrap';
import type { MobileBootstrapQuery } from '../../../../../shared/agent-contract/operation-paths';
import { DEFAULT_WINDOW_LIMIT } from './sync-cache/cache-window-key';

/** The computer's program knows nothing of bootstraps. */
export function isTooOld(error: unknown): boolean {
  const { status, code } = fieldsOf(error);
  return status === 404 || code === 'mobile_sync_unsupported';
}

export function requireAnswer({ sync }: MobileBootstrap, query: MobileBootstrapQuery): void {
  const { activeSessionId, limit = DEFAULT_WINDOW_LIMIT, anchor = null, trackedIds = [] } = query;
  const { active, tracked } = sync;
  const ids = tracked.map(({ sessionId }) => sessionId).sort();
  const isGone = tracked.some(({ sessionId, exists }) => sessionId === activeSessionId && !exists);
  const isShown =
    active === undefined
      ? activeSessionId === undefined || isGone
      : active.sessionId === activeSessionId &&
        active.window.limit === limit &&
        (active.resetReason !== undefined || active.window.anchor === anchor);
  if (!isShown || JSON.stringify(ids) !== JSON.stringify(trackedIds)) throw codedError('mobile_bootstrap_context_mismatch');
}
