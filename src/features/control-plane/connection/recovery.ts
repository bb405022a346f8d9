// Every reason to connect ends here: one attempt at a time, and after four that failed the user is asked.
//
//   request ──▶ reasons of one moment become one (link.ts) ──┐
//   connect, by the user or computer-is-back.ts ─────────────┴▶ run-attempt.ts ──▶ roads.ts
//                                                                 │
//            look-again.ts, the one timer ◀── connected: for a better road, or failed: after a pause
//                 │            ▲
//      request ◀──┘            └── lineEnded: the same line is opened again (catch-up.ts), or its road is dead
import { momentOf, type Moment } from '../../../../lib/clock';
import { present } from '../../../../lib/json';
import type { RequestBudget } from '../../../../lib/request-budget';
import { originOrNothing } from '../core/base-url';
import { directScopeKey } from '../core/owner-keys';
import { RecoveryReason } from '../core/recovery-reason';
import type { RuntimeConfig } from '../core/runtime-config';
import type { UiData } from '../core/state';
import type { Core } from '../runtime/core';
import type { Ask } from '../runtime/services';
import { createRoadChanges } from './change-road';
import { createLookAgain } from './look-again';
import { afterLineError } from './model/after-line-error';
import { comesInBursts, mannerOf, supersedes } from './model/attempt-plan';
import { beginEpisode, countAttempt, countLostLine, hasFewTriesLeft, heal } from './model/episode';
import { isHealthy } from './model/healthy-road';
import { redact } from './model/redact';
import { RecoveryCoordinator } from './recovery-coordinator';
import { createAttempts, RECOVERY_FAILED } from './run-attempt';

interface RecoveryRequest {
  /** Where the computer was last seen. */
  readonly config?: RuntimeConfig;
  readonly budget?: RequestBudget;
  /** When the cause happened: the time limit counts from there. */
  readonly since?: Moment;
}

/** How the line of events has ended by itself. */
interface LineEnd {
  readonly message: string;
  /** That of a refusal. */
  readonly status?: number;
  readonly livedMs: number;
}

export interface Recovery {
  /** `reason` is one of `RecoveryReason`. Settles when the attempt has ended; whether it worked is in the store. */
  request(reason: string, options?: RecoveryRequest): Promise<void>;
  /** What the user does after recovery has given up begins anew. */
  resetEpisode(): void;
  /** Connected, live and in step. */
  hasHealthyPath(): boolean;
  /** Opens the line again, or looks for a road when that helps no more. */
  lineEnded(end: LineEnd): Promise<void>;
  /** Something was begun outside an attempt and has failed: an attempt follows at once. */
  lookAgain(reason: string): void;
  connect(config?: RuntimeConfig): Promise<void>;
  /** The app is back in front. */
  reconcileForegroundTransport(): Promise<void>;
  /** The app has been away for too long. */
  suspendTransport(): void;
  recoverPreference(preference: UiData['remotePreference']): Promise<void>;
}

const REFUSED: readonly unknown[] = [401, 403];
const LINE_ERROR = '实时流错误';
const SOON_MS = 200;
const HICCUP_MS = 60_000;
/** A line that has held for so long begins the row of failures anew. */
const STABLE_LINE_MS = 15_000;

export function createRecoveryController(
  core: Core,
  ask: Ask<'link' | 'roads', 'recovery' | 'readiness' | 'catchUp' | 'checkpoints' | 'hydration'>,
): Recovery {
  const { clock, read, subscribe, submit, domains, canRecover, log, resources, gates, normalizeConfig } = core;
  const { link } = ask;
  const changes = createRoadChanges(core);
  const attempts = new RecoveryCoordinator<void>();
  const lookAgain = createLookAgain(link, (reason) => {
    if (canRecover()) ask.later.recovery.request(reason);
    else lookAgain.forBetter(read());
  });
  const runAttempt = createAttempts(core, ask, changes, lookAgain);
  let retryCount = 0;
  let lastReturn = 0;
  let lostHomeAt = -Infinity;

  /** The home network has failed a call. Mostly that is over at once; if it fails again within a minute, it is not. */
  const isHiccup = () => {
    const before = lostHomeAt;
    lostHomeAt = clock.monotonic();
    return lostHomeAt - before > HICCUP_MS;
  };

  resources.provide('recovery', () => {
    lookAgain.cancel();
    return attempts.detach();
  });
  // Whoever has brought it about: nothing is left of what had gone wrong, and a better road is looked for in time.
  subscribe((state, before) => {
    const isAnotherRoad = state.transportMode !== before.transportMode || state.rtcRoute !== before.rtcRoute;
    if (isAnotherRoad) lookAgain.startOver(before.transportMode === 'lan-direct' && state.transportMode === 'tunnel' && isHiccup());
    if (!isHealthy(state) || (isHealthy(before) && !isAnotherRoad)) return;
    link.changeEpisode(heal);
    void changes.clearRecoveredError(() => isHealthy(read()));
    lookAgain.forBetter(state);
  });

  /** When the user came back, as the phone tells it. Each return counts once. */
  const comeBackAt = (): Moment => {
    const at = momentOf(clock);
    const wall = gates.nativeStartedAt('foregroundAt') ?? 0;
    if (wall <= lastReturn) return at;
    lastReturn = wall;
    return { wall, monotonic: gates.nativeStartedClock('foregroundAt')?.earliest ?? at.monotonic - Math.max(0, at.wall - wall) };
  };

  const begin = async (reason: string, { config, budget, since = momentOf(clock) }: RecoveryRequest, force = false) => {
    const { runtimeConfig, accountUser, accountAccessToken, networkType } = read();
    const target = normalizeConfig({ ...runtimeConfig, ...config, pcBaseUrl: originOrNothing((config ?? runtimeConfig).pcBaseUrl) });
    if (!canRecover() || accountAccessToken === null || target.deviceId === '' || networkType === 'none') return;
    const key = directScopeKey({ ...target, accountId: accountUser?.id ?? null }, read());
    if (mannerOf(reason) === 'asked' || link.episode()?.key !== key) link.keepEpisode(beginEpisode(key));
    if (link.automaticRecoveryStopped()) return;
    await attempts.run(key, (attempt) => runAttempt(attempt, { reason, config: target, since, parent: budget }), force);
  };

  const recovery: Recovery = {
    async request(reason, options = {}) {
      if (!canRecover()) return;
      const request = { since: reason === RecoveryReason.Foreground ? comeBackAt() : momentOf(clock), ...options };
      // An attempt whose own line has ended comes to nothing.
      const replaces = reason.startsWith(LINE_ERROR);
      if (!comesInBursts(reason)) {
        await begin(reason, request);
        return;
      }
      // Else it would be tried twice within a moment.
      lookAgain.cancel();
      const episode = link.episode();
      const isFutile = replaces && link.isRecovering() && episode !== null && !hasFewTriesLeft(episode);
      await link.gather(() => begin(reason, request, replaces), supersedes(reason) || isFutile);
    },
    resetEpisode() {
      if (link.automaticRecoveryStopped()) link.keepEpisode(null);
    },
    hasHealthyPath: () => isHealthy(read()),

    async lineEnded({ message, status, livedMs }) {
      if (link.automaticRecoveryStopped()) return;
      if (!canRecover()) {
        recovery.suspendTransport();
        return;
      }
      // A channel that has broken takes its line with it, and may be given up before this is through.
      const { connectionState, transportMode } = read();
      const lostChannel = transportMode === 'webrtc' && core.calls.transports.getWebRtcTransport()?.isAlive !== true;
      const isRefused = REFUSED.includes(status);
      const text = `${LINE_ERROR} ${status ?? '-'} ${redact(message)}`;
      log('stream', text, false);
      const notice = isRefused ? [domains.ui.notice('recovery', RECOVERY_FAILED)] : [];
      await submit([domains.connection.health('reconnecting', { refused: isRefused }), ...notice], {
        givesUp: isRefused ? 'refused' : undefined,
      });

      if (link.changeEpisode(countLostLine).hasGivenUp) {
        attempts.cancel();
        await changes.failed({ text: null, gaveUp: true, usable: true }, link.automaticRecoveryStopped);
        return;
      }
      retryCount = livedMs >= STABLE_LINE_MS ? 1 : retryCount + 1;
      // Another network may answer at the address of the home by now: it has to prove itself anew.
      const wasHome = transportMode === 'lan-direct' && !isRefused;
      if (wasHome) await submit([domains.connection.dropLan()], { givesUp: 'road' });
      const isRoadDead = connectionState !== 'connected' || lostChannel || wasHome;
      const { next, ms } = afterLineError({ count: retryCount, isRefused, isRoadDead });
      if (next === 'recover') lookAgain.forRoad(wasHome && retryCount === 1 ? 0 : ms, text);
      else {
        link.changeEpisode(countAttempt);
        lookAgain.forLine(ms, () => {
          ask.later.catchUp.start();
        });
      }
    },
    lookAgain(reason) {
      lookAgain.forRoad(SOON_MS, reason);
    },

    connect: (config) => begin(RecoveryReason.ConnectDevice, present({ config }), true),
    async reconcileForegroundTransport() {
      if (read().hydrated) await recovery.request(RecoveryReason.Foreground);
      else ask.later.hydration.resumeForeground();
    },
    suspendTransport() {
      retryCount = 0;
      lookAgain.startOver();
      ask.later.checkpoints.flush();
      void submit([domains.connection.suspended()], { givesUp: 'background' });
    },
    async recoverPreference(preference) {
      log('mode', preference === 'webrtc' ? '手动选择：蜂窝直连' : '手动选择：Orvo 邮局');
      await begin(RecoveryReason.PreferenceChanged, {}, true);
    },
  };
  return recovery;
}
