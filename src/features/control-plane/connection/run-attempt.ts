// One attempt, from its first step to "connected" or to what the user is told. It has five seconds, counted from its cause.
import type { Moment } from '../../../../lib/clock';
import { messageOf } from '../../../../lib/coded-error';
import { startJob } from '../../../../lib/job';
import { DEFAULT_REQUEST_TIMEOUT_MS, type RequestBudget } from '../../../../lib/request-budget';
import { isConnectionAuthorizationError } from '../clients/model/request-errors';
import { RecoveryReason } from '../core/recovery-reason';
import type { PersistedRuntimeConfig } from '../core/runtime-config';
import type { Core } from '../runtime/core';
import type { Ask } from '../runtime/services';
import type { LookAgain } from './look-again';
import { planAttempt } from './model/attempt-plan';
import { countAttempt, countFailure } from './model/episode';
import { isHealthy } from './model/how-connected';
import type { RecoveryAttempt } from './recovery-coordinator';
import type { RoadChanges } from './roads/change-road';
import type { Outcome } from './roads/roads';
import { untilState } from './until-state';

export const RECOVERY_FAILED = '连接恢复失败，正在重试';

interface AttemptOptions {
  readonly reason: string;
  readonly config: PersistedRuntimeConfig;
  /** When its cause happened. */
  readonly since: Moment;
  /** The time limit of whoever waits for it. */
  readonly parent: RequestBudget | undefined;
}

export function createAttempts(
  core: Core,
  ask: Ask<'link' | 'roads', 'readiness' | 'catchUp'>,
  changes: RoadChanges,
  lookAgain: LookAgain,
) {
  const { read, canRecover, log, deps } = core;
  const { link } = ask;

  const budgetOf = ({ since, parent }: AttemptOptions, signal: AbortSignal): RequestBudget => {
    const limit = DEFAULT_REQUEST_TIMEOUT_MS;
    if (parent === undefined) return link.budget(limit, [signal], { wall: since.wall + limit, monotonic: since.monotonic + limit });
    return link.budget(Infinity, [signal, parent.signal], { wall: parent.deadline, monotonic: parent.monotonicDeadline });
  };

  return async ({ id, signal, isCurrent }: RecoveryAttempt, options: AttemptOptions): Promise<void> => {
    const { reason, config } = options;
    const plan = planAttempt(reason, read());
    const isOurs = () => isCurrent() && canRecover();
    const wasHealthy = isHealthy(read());
    const looksForBetter = wasHealthy && plan.isQuiet;

    const fail = async (
      text: string | null,
      what: { readonly usable: boolean; readonly lostRoad?: boolean; readonly refused?: boolean },
    ) => {
      const { hasGivenUp, attempts } = link.changeEpisode(countFailure);
      await changes.failed({ text, gaveUp: hasGivenUp, ...what }, isOurs);
      if (plan.manner === 'direct') lookAgain.cancel();
      else lookAgain.afterFailure(attempts);
    };

    if (!looksForBetter && plan.manner !== 'direct' && link.changeEpisode(countAttempt).hasGivenUp) {
      await changes.failed({ text: null, gaveUp: true, usable: true }, isOurs);
      return;
    }
    lookAgain.cancel();
    ask.later.readiness.begin({ id, reason, startedAt: options.since.wall });
    let outcome: Outcome | undefined;
    let budget: RequestBudget | undefined;
    try {
      const limit = budgetOf(options, signal);
      budget = limit;
      outcome = await limit.run(async () => {
        const job = startJob(() => isOurs() && !limit.signal.aborted, 'recovery_superseded');
        const found = await ask.roads.find({ ...job, id, reason, plan, config, budget: limit, signal });
        if (found !== 'none') await untilState(core, isHealthy, limit.signal);
        else if (!looksForBetter || !isHealthy(read())) {
          await fail(plan.isQuiet ? null : RECOVERY_FAILED, { usable: plan.isQuiet, lostRoad: true });
          if (isOurs()) deps.diagnostics.traces.failRecoveryTrace('pc_unavailable');
        }
        return found;
      });
    } catch (error) {
      if (!isOurs()) return;
      const { connectionState, realtimeHealth, realtimeSyncStatus } = read();
      deps.diagnostics.telemetry.failLinkAttempt(messageOf(error));
      const isInStep = realtimeSyncStatus === 'ready';
      if (isInStep && connectionState === 'connected' && realtimeHealth === 'reconnecting') {
        log('conn', '流已打开，等待基线到达', false);
        // Or it has ended again, and nobody was free to open another.
        ask.later.catchUp.start();
      } else {
        const usable = isInStep && realtimeHealth === 'live';
        // Else nothing better has come in time.
        if (!usable || !(looksForBetter || plan.manner === 'direct'))
          await fail(`连接未能在5秒内就绪：${messageOf(error)}`, { usable, refused: isConnectionAuthorizationError(error) });
      }
    } finally {
      budget?.dispose();
    }
    if (!isHealthy(read()) || !isCurrent()) return;
    if (looksForBetter && outcome !== 'taken') lookAgain.climb();
    const { transportMode, remotePreference } = read();
    const mayBeHome = reason === RecoveryReason.Foreground && outcome === 'kept' && transportMode === 'tunnel';
    if (mayBeHome && remotePreference === 'webrtc') lookAgain.forRoad(0, RecoveryReason.RecoveryRetry);
    else lookAgain.forBetter(read());
  };
}
