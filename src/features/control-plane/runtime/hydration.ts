// Brings back what the phone has saved, within a time that a user waits, and tries again when that fails.
//
//   episode ─ attempt 1 ─✗─ 200 ms ─ 2 ─✗─ 400 ms ─ 3 ─✗─ 800 ms ─ 4 ─✗─ the user is asked
//
// Each attempt has five seconds, its pause included. The first counts from the start of the app itself, so a slow start of the
// script is not added to it. A login or logout ends an episode silently: what it would bring back is out of date.
import { momentOf, type Clock, type Moment } from '../../../../lib/clock';
import { abortError } from '../../../../lib/coded-error';
import { DEFAULT_REQUEST_TIMEOUT_MS, RequestBudget } from '../../../../lib/request-budget';
import { retryPause } from '../core/retry-pause';
import type { RuntimeData } from '../core/state';
import type { ActivityGates } from './activity-gates';
import type { Release } from './lifecycle';
import type { NativeMoment } from './model/native-clock-mapping';
import type { StartupTiming } from './startup-timing';

const MAX_ATTEMPTS = 4;

export interface HydrationAttempt {
  readonly budget: RequestBudget;
  readonly isCurrent: () => boolean;
  /** The user has asked for it and nothing follows: what can be repaired on screen must not hold the screen back. */
  readonly isLastResort: boolean;
  /** Throws when the time is up or another owner has taken over. */
  check(): void;
}

interface HydrationDeps {
  readonly clock: Clock;
  readonly signal: AbortSignal;
  readonly timing: StartupTiming;
  readonly gates: Pick<ActivityGates, 'nativeStartedAt' | 'nativeStartedClock'>;
  readonly canRecover: () => boolean;
  /** Changes with every login and logout. */
  readonly login: () => number;
  read(): Pick<RuntimeData, 'hydrated' | 'hydrationError' | 'selectedDeviceId' | 'connectionState'>;
  subscribe(listener: () => void): Release;
  /** Brings the saved state back, up to the first try to connect. */
  prepare(attempt: HydrationAttempt): Promise<void>;
  /** Tells the user. `ready`: saved data is on screen all the same. */
  reportFailure(text: string, ready: boolean, isCurrent: () => boolean): void;
}

interface Hydration {
  /** Joins the attempt under way, or begins anew. After a failure that the user was told of, only with `force`. Never fails. */
  hydrate(force?: boolean): Promise<void>;
  /** In the background nothing is tried again. */
  suspend(): void;
  /** Goes on where it was left when the app went to the background. */
  resumeForeground(): Promise<void>;
}

interface Episode {
  readonly login: number;
  /** Asked for by the user. */
  readonly forced: boolean;
  attempts: number;
}

const nothing = () => undefined;

export function createHydration(deps: HydrationDeps): Hydration {
  const { clock, signal, timing, gates } = deps;
  let episode: Episode | undefined;
  let underWay: Promise<void> | undefined;
  let cancelRetry: Release = nothing;

  /** The start of the app or its return to the front, as the phone tells it; else now. */
  const nativeMoment = (moment: NativeMoment): Moment => {
    const current = momentOf(clock);
    const wall = gates.nativeStartedAt(moment) ?? current.wall;
    const monotonic = gates.nativeStartedClock(moment)?.earliest ?? current.monotonic - Math.max(0, current.wall - wall);
    return { wall, monotonic };
  };

  const isLive = (candidate: Episode) => episode === candidate && candidate.login === deps.login() && !signal.aborted;

  const attempt = async (own: Episode, start: Moment): Promise<void> => {
    const number = ++own.attempts;
    const isCurrent = () => isLive(own) && own.attempts === number;
    const superseded = new AbortController();
    const deadline = { wall: start.wall + DEFAULT_REQUEST_TIMEOUT_MS, monotonic: start.monotonic + DEFAULT_REQUEST_TIMEOUT_MS };
    const budget = new RequestBudget(clock, DEFAULT_REQUEST_TIMEOUT_MS, [superseded.signal, signal], deadline);
    const endWatch = deps.subscribe(() => {
      if (!isCurrent()) superseded.abort(abortError('request_aborted'));
    });
    const check = () => {
      budget.remaining();
      if (!isCurrent()) throw abortError('hydration_owner_changed');
    };
    timing.hydrateAt = clock.wall();
    timing.localStartupAttempt = number;
    try {
      await budget.run(() => deps.prepare({ budget, isCurrent, isLastResort: own.forced && number === MAX_ATTEMPTS, check }));
    } catch (error) {
      if (isCurrent()) fail(own, error, isCurrent);
    } finally {
      endWatch();
      budget.dispose();
    }
  };

  const fail = (own: Episode, error: unknown, isCurrent: () => boolean) => {
    const { hydrated, selectedDeviceId, connectionState } = deps.read();
    if (hydrated) {
      // Only the way to a computer can still be late.
      if (selectedDeviceId !== null && connectionState !== 'connected')
        deps.reportFailure('应用未能在5秒内准备，请重试。', true, isCurrent);
      return;
    }
    const late = error instanceof Error && error.message === 'request_timeout';
    const text = late ? '应用未能在5秒内准备，正在重新读取。' : '本机数据暂时无法读取，正在重新读取。';
    deps.reportFailure(own.attempts === MAX_ATTEMPTS ? '本地数据读取重试已结束，请重新读取。' : text, false, isCurrent);
    if (own.attempts === MAX_ATTEMPTS || !deps.canRecover()) return;
    const start = momentOf(clock);
    cancelRetry = clock.schedule(() => {
      if (isLive(own) && deps.canRecover()) void run(own, start);
    }, retryPause(own.attempts));
  };

  const run = (own: Episode, start: Moment): Promise<void> => {
    underWay = attempt(own, start).finally(() => {
      underWay = undefined;
    });
    return underWay;
  };

  const hydrate = async (force = false): Promise<void> => {
    if (underWay !== undefined) return underWay;
    const { hydrated, hydrationError } = deps.read();
    if (hydrated || (hydrationError !== null && !force)) return;
    cancelRetry();
    episode = { login: deps.login(), forced: force, attempts: 0 };
    const appStart = force ? undefined : gates.nativeStartedAt('applicationStartedAt');
    if (appStart !== undefined) timing.applicationStartedAt = appStart;
    await run(episode, force ? momentOf(clock) : nativeMoment('applicationStartedAt'));
  };

  return {
    hydrate,
    suspend() {
      cancelRetry();
    },
    async resumeForeground() {
      if (underWay !== undefined || deps.read().hydrated) return;
      if (episode !== undefined && isLive(episode) && episode.attempts < MAX_ATTEMPTS) {
        cancelRetry();
        await run(episode, nativeMoment('foregroundAt'));
      } else await hydrate();
    },
  };
}
