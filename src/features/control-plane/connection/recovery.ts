// Every reason to connect ends here: one attempt at a time, and after four that have failed the user is asked.
//
//   request ──▶ reasons of one moment become one (link.ts) ──▶ an attempt (run-attempt.ts) ──▶ connected
//      ▲                                                               │ fails                   │ its line is lost (lost-line.ts)
//      └──────────── after a pause (look-again.ts) ◀───────────────────┴─────────────────────────┘
//                                                                      │ the fourth time
//   connect ◀── the user asks for it, or the computer is there again (computer-is-back.ts) ◀── given up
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
import { createLookAgain } from './look-again';
import { createLostLine, type LineEnd } from './lost-line';
import { comesInBursts, endsAttempt, mannerOf, supersedes } from './model/attempt-plan';
import { beginEpisode, hasFewTriesLeft, heal } from './model/episode';
import { isHealthy } from './model/how-connected';
import { RecoveryCoordinator } from './recovery-coordinator';
import { createRoadChanges } from './roads/change-road';
import { createAttempts } from './run-attempt';

interface RecoveryRequest {
  /** Where the computer was last seen. */
  readonly config?: RuntimeConfig;
  readonly budget?: RequestBudget;
  /** When the cause happened: the time limit counts from there. */
  readonly since?: Moment;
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

const SOON_MS = 200;
const HICCUP_MS = 60_000;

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
  let lastReturn = 0;
  let lostHomeAt = -Infinity;

  /** The home network has failed a call. Mostly that is over at once; if it fails again within a minute, it is not. */
  const isHiccup = () => {
    const before = lostHomeAt;
    lostHomeAt = clock.monotonic();
    return lostHomeAt - before > HICCUP_MS;
  };
  const lostLine = createLostLine(core, ask, lookAgain, () => {
    attempts.cancel();
    return changes.failed({ text: null, gaveUp: true, usable: true }, link.automaticRecoveryStopped);
  });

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
      if (!comesInBursts(reason)) {
        await begin(reason, request);
        return;
      }
      // Else it would be tried twice within a moment.
      lookAgain.cancel();
      const episode = link.episode();
      const isFutile = endsAttempt(reason) && link.isRecovering() && episode !== null && !hasFewTriesLeft(episode);
      await link.gather(() => begin(reason, request, endsAttempt(reason)), supersedes(reason) || isFutile);
    },
    resetEpisode() {
      if (link.automaticRecoveryStopped()) link.keepEpisode(null);
    },
    hasHealthyPath: () => isHealthy(read()),

    async lineEnded(end) {
      if (link.automaticRecoveryStopped()) return;
      if (canRecover()) await lostLine.follow(end);
      else recovery.suspendTransport();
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
      lostLine.startOver();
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
