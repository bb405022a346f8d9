// Closes a hole in the events: what was missed is read, and the ledger goes on behind it. Four tries, then the user is asked.
import { wait } from '../../../../../lib/clock';
import { codedError, messageOf } from '../../../../../lib/coded-error';
import { RequestBudget } from '../../../../../lib/request-budget';
import type { Core, Reading } from '../../runtime/core';
import type { ReachComputer } from './reach-computer';

/** Before each further try, a fifth more or less. */
const PAUSES_MS = [200, 400, 800];
const TRY_LIMIT_MS = 5000;

export function createMend({ clock, deps, domains, log, submit }: Core, reach: ReachComputer) {
  const { mobileSync, ui } = domains;
  const isWhole = () => mobileSync.cursor()?.consumer.status().degraded !== true;

  /** Answers whether it has worked. */
  return async (job: Reading): Promise<boolean> => {
    const say = (status: 'syncing' | 'retrying' | 'ready') => submit([mobileSync.publishStatus(status, job.isCurrent)]);
    if (isWhole()) return true;
    await say('syncing');
    for (const pause of [...PAUSES_MS, undefined]) {
      const budget = new RequestBudget(clock, TRY_LIMIT_MS, [job.signal]);
      try {
        await budget.run(() => reach(job, { budget }));
        if (!job.take(isWhole())) throw codedError('mobile_checkpoint_effects_pending');
        await say('ready');
        await submit([ui.takeBack('sync', job.isCurrent)]);
        return true;
      } catch (error) {
        const failure = job.caught(error);
        if (pause === undefined) break;
        const ms = Math.round(pause * (0.8 + 0.4 * deps.platform.random()));
        log('stream', `状态校订失败，${ms}ms后重试：${messageOf(failure)}`, false);
        await say('retrying');
        await wait(clock, ms, job.signal);
      } finally {
        budget.dispose();
      }
    }
    return false;
  };
}
