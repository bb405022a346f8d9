// Brings the app in step with the computer: after a new road, and when the ledger has a hole.
import { wait } from '../../../../../lib/clock';
import { isAbort, messageOf } from '../../../../../lib/coded-error';
import { startJob } from '../../../../../lib/job';
import { RequestBudget } from '../../../../../lib/request-budget';
import type { MobileBootstrap } from '../../../../../shared/agent-contract/mobile-sync/bootstrap';
import { retryPause } from '../../core/retry-pause';
import type { Core, Reading } from '../../runtime/core';
import type { Ask } from '../../runtime/services';
import { createMend } from './mend';
import { createReachComputer } from './reach-computer';
import { createStart } from './start';

interface StartOptions {
  /** That which has proven the road; null when the computer has none. */
  readonly bootstrap?: MobileBootstrap | null | undefined;
  /** That of the attempt to connect which the start is a part of. */
  readonly budget?: RequestBudget;
}

interface CatchUp {
  /** A start under way is joined. What has failed outside of an attempt is told to `recovery.lookAgain`. */
  start(options?: StartOptions): Promise<void>;
  /** Closes a hole in the events. */
  mend(): Promise<void>;
}

interface Start {
  result: Promise<void>;
  /** Somebody has asked for one since it began: its line may have ended meanwhile. */
  isWantedAgain: boolean;
}

/** A start goes on when the attempt that began it has run out of time. */
const START_LIMIT_MS = 30_000;

export function createCatchUp(
  core: Core,
  ask: Ask<'link' | 'bootstrap' | 'ledger' | 'stream' | 'sync' | 'conversations' | 'checkpoints', 'conversations' | 'recovery'>,
): CatchUp {
  const { clock, domains, log, read, reading, resources, submit } = core;
  const reach = createReachComputer(core, ask);
  const runStart = createStart(core, ask, reach);
  const runMend = createMend(core, reach);
  let starting: Start | undefined;
  let mending: Promise<void> | undefined;

  const leave = () => {
    starting = undefined;
    return undefined;
  };
  resources.provide('starting', ({ cause }) => {
    const isCutOff = (starting ?? mending) !== undefined && cause !== 'end';
    leave();
    mending = undefined;
    // Opening a session quietly asks for no line, but there must be one; and a hole in the events still has to be closed.
    return isCutOff ? () => void start() : undefined;
  });
  // The start itself changes the protocol, and opens its line after that.
  resources.provide('stream', ({ cause }) => (cause === 'profile' ? undefined : leave()));

  const isInStep = () => read().realtimeSyncStatus === 'ready' && ask.stream.isHealthy();

  /** Answers whether another try could help. */
  const attempt = async (job: Reading, options: StartOptions): Promise<boolean> => {
    const budget = new RequestBudget(clock, START_LIMIT_MS, [job.signal]);
    try {
      await runStart(job, options.bootstrap, budget);
      return false;
    } catch (error) {
      if (!job.isCurrent() || isAbort(error)) return false;
      log('stream', `状态校订待重试 ${messageOf(error)}`, false);
      await submit([domains.mobileSync.publishStatus('retrying', job.isCurrent)]);
      if (options.budget === undefined) ask.later.recovery.lookAgain('实时流准备失败');
      return job.isCurrent();
    } finally {
      budget.dispose();
    }
  };

  const begin = async (own: Start, options: StartOptions) => {
    const reads = reading();
    const job = { ...startJob(() => reads.isCurrent() && starting === own, 'stale_read_cancelled'), signal: reads.signal };
    // The attempt to connect has found a road that works, and waits for this alone.
    const waitsUntil = options.budget?.monotonicDeadline ?? 0;
    for (let failures = 1; (await attempt(job, options)) && clock.monotonic() < waitsUntil; failures++)
      await wait(clock, retryPause(failures), job.signal).catch(() => undefined);
    while (own.isWantedAgain && job.isCurrent() && !isInStep()) {
      own.isWantedAgain = false;
      await attempt(job, {});
    }
    if (starting === own) starting = undefined;
  };

  const start = async (options: StartOptions = {}) => {
    if (core.cacheOwner() === null || !core.canRecover() || isInStep()) return;
    if (starting === undefined) {
      starting = { result: Promise.resolve(), isWantedAgain: false };
      starting.result = begin(starting, options);
    } else starting.isWantedAgain = true;
    const { result } = starting;
    await (options.budget === undefined ? result : options.budget.run(() => result));
  };

  const heal = async () => {
    const { isCurrent, ...reads } = reading();
    if (await runMend({ isCurrent, ...reads })) return;
    // No read makes up for a frame that came without its number, or for an effect of which nobody knows: only a new ledger does.
    ask.ledger.begin();
    await start();
    if (!isCurrent() || isInStep()) return;
    const { mobileSync, ui } = domains;
    await submit([mobileSync.publishStatus('failed', isCurrent), ui.notice('sync', '同步重试已耗尽，请手动重试', 'failure', isCurrent)]);
    ask.link.changeEpisode((episode) => ({ ...episode, hasGivenUp: true }));
  };

  return {
    start,
    async mend() {
      // A start reads everything anyway.
      await starting?.result;
      const own = (mending ??= heal());
      await own.finally(() => {
        if (mending === own) mending = undefined;
      });
    },
  };
}
