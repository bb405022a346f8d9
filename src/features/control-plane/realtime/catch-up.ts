// Brings the app in step with the computer: after a new road, and when the ledger has a hole.
import { isAbort, messageOf } from '../../../../lib/coded-error';
import { startJob } from '../../../../lib/job';
import { RequestBudget } from '../../../../lib/request-budget';
import type { MobileBootstrap } from '../../../../shared/agent-contract/mobile-sync/bootstrap';
import type { Core, Reading } from '../runtime/core';
import type { Ask } from '../runtime/services';
import { createMend } from './mend';
import type { ResyncRequest } from './model/resync';
import { createReachComputer } from './reach-computer';
import { createStart } from './start';

export interface CatchUp {
  /**
   * `bootstrap`: that which has proven the road; null when the computer has none. The same start is joined. What has failed
   * without a budget is told to `recovery.lookAgain`.
   */
  start(options?: { readonly bootstrap?: MobileBootstrap | null | undefined; readonly budget?: RequestBudget }): Promise<void>;
  mend(request: ResyncRequest): Promise<void>;
}

/** A start goes on when the attempt that began it has run out of time. */
const START_LIMIT_MS = 30_000;

export function createCatchUp(
  core: Core,
  ask: Ask<'link' | 'bootstrap' | 'ledger' | 'stream' | 'sync' | 'conversations' | 'checkpoints', 'recovery' | 'readiness'>,
): CatchUp {
  const { clock, domains, log, read, reading, resources, submit } = core;
  const reach = createReachComputer(core, ask);
  const runStart = createStart(core, ask, reach);
  const runMend = createMend(core, ask, reach);
  let starting: { readonly result: Promise<void> } | undefined;
  let mending: Promise<void> | undefined;

  const leave = () => {
    starting = undefined;
    return undefined;
  };
  resources.provide('starting', leave);
  // The start itself changes the protocol, and opens its line after that.
  resources.provide('stream', ({ cause }) => (cause === 'profile' ? undefined : leave()));

  const begin = async (job: Reading, bootstrap: MobileBootstrap | null | undefined, isOfAttempt: boolean) => {
    const budget = new RequestBudget(clock, START_LIMIT_MS, [job.signal]);
    try {
      await runStart(job, bootstrap, budget);
    } catch (error) {
      if (!job.isCurrent() || isAbort(error)) return;
      log('stream', `状态校订待重试 ${messageOf(error)}`, false);
      await submit([domains.mobileSync.publishStatus('retrying', job.isCurrent)]);
      if (!isOfAttempt) ask.later.recovery.lookAgain('实时流准备失败');
    } finally {
      budget.dispose();
    }
  };

  return {
    async start({ bootstrap, budget } = {}) {
      if (core.cacheOwner() === null || !core.canRecover()) return;
      const isInStep = read().realtimeSyncStatus === 'ready' && ask.stream.isHealthy();
      if (isInStep) return;
      if (starting === undefined) {
        const reads = reading();
        const own = { result: Promise.resolve() };
        const isCurrent = () => reads.isCurrent() && starting === own;
        starting = own;
        own.result = begin(
          { ...startJob(isCurrent, 'stale_read_cancelled'), signal: reads.signal },
          bootstrap,
          budget !== undefined,
        ).finally(() => {
          if (starting === own) starting = undefined;
        });
      }
      const { result } = starting;
      await (budget === undefined ? result : budget.run(() => result));
    },

    async mend() {
      // A start reads everything anyway.
      await starting?.result;
      mending ??= runMend(reading())
        .then((isMended) => {
          if (!isMended) ask.link.changeEpisode((episode) => ({ ...episode, hasGivenUp: true }));
        })
        .finally(() => {
          mending = undefined;
        });
      await mending;
    },
  };
}
