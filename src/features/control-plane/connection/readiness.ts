// Says what an attempt to connect has proven so far: shown, reachable, current, used. It only looks, and never fails.
import type { Core } from '../runtime/core';
import type { Ask } from '../runtime/services';
import { evaluateReadiness, type ReadinessRecord, type ReadinessLayers } from './model/evaluate-readiness';
import { isHealthy } from './model/how-connected';

/** The last attempt to connect. Wall time; 0 for what has not come yet. */
export interface AttemptTimes {
  readonly id: number;
  readonly reason: string;
  readonly startedAt: number;
  /** The computer's first answer. */
  readonly rpcAt: number;
  /** Its first event. */
  readonly streamAt: number;
}

interface Readiness {
  begin(attempt: Pick<AttemptTimes, 'id' | 'reason' | 'startedAt'>): void;
  note(evidence: keyof ReadinessRecord): void;
  attempt(): AttemptTimes;
  /** From when on each layer has been true for the present computer and session. */
  layers(): ReadinessLayers;
}

const BEFORE_THE_FIRST: AttemptTimes = { id: 0, reason: '', startedAt: 0, rpcAt: 0, streamAt: 0 };
/** Effects of the last events may still be under way when the app is in step. Older computers never get further. */
const LOOKS_AFTER_MS = [200, 400, 800, 1600, 3200] as const;

export function createReadinessRuntime(core: Core, ask: Ask<'ledger'>): Readiness {
  const { clock, deps, read, subscribe, authentication, calls, log } = core;
  const { traces } = deps.diagnostics;
  let attempt = BEFORE_THE_FIRST;
  let seen: { readonly by: string; readonly evidence: ReadinessRecord } = { by: '', evidence: {} };
  let cancelLook = () => undefined as void;

  /** Evidence that was gathered for somebody or something else is none. */
  const witness = () => {
    const { activeSessionId, runtimeConfig } = read();
    const reads = calls.readEpochs.currentReadEpoch().id;
    return JSON.stringify([attempt.id, core.cacheOwner(), runtimeConfig.workspacePath, authentication.read(), reads, activeSessionId]);
  };
  const evidence = () => (seen.by === witness() ? seen.evidence : {});
  const keep = (name: keyof ReadinessRecord) => {
    seen = { by: witness(), evidence: { [name]: clock.monotonic(), ...evidence() } };
  };

  const routeOf = ({ transportMode, rtcRoute } = read()) => {
    if (transportMode !== 'webrtc') return transportMode === 'lan-direct' ? transportMode : 'unknown';
    return { relay: 'turn-relay', direct: 'p2p-direct', unknown: 'unknown' }[rtcRoute];
  };
  const firstValidatedFrame = () => {
    if (attempt.rpcAt === 0 || attempt.streamAt !== 0) return;
    attempt = { ...attempt, streamAt: clock.wall() };
    const { id, startedAt, rpcAt, streamAt } = attempt;
    traces.completeRecoveryTrace(rpcAt, streamAt, routeOf());
    log('conn', `恢复 #${id} RPC+首帧=${streamAt - startedAt}ms ${routeOf()}`, true);
  };

  /** Whether everything on screen is known to be true: then the way back is complete. */
  const look = (looks = 0) => {
    cancelLook();
    const { id, startedAt } = attempt;
    const isKnown = () => evidence().facts !== undefined && !traces.needsRecoveryReadiness(id, startedAt);
    if (isKnown()) return;
    const ledger = ask.ledger.cursor()?.consumer.diagnostics();
    const isClean =
      ledger !== undefined &&
      ledger.boot !== null &&
      !ledger.degraded &&
      !ledger.untrustedLive &&
      ledger.pending === 0 &&
      ledger.unknownSinks.length === 0 &&
      ledger.admissionBarrierOrdinal === undefined;
    const syncReady = isClean && isHealthy(read());
    if (syncReady) keep('facts');
    traces.verifyRecoveryTrace(id, startedAt, clock.wall(), {
      syncReady,
      degraded: ledger?.degraded ?? true,
      cursor: ledger?.committedCursor ?? 0,
      head: ledger?.advertisedHead ?? 0,
      pending: ledger?.pending ?? 0,
      unknown: ledger?.unknownSinks.length ?? 0,
    });
    const pause = LOOKS_AFTER_MS[looks];
    if (pause === undefined || !isHealthy(read()) || isKnown()) return;
    cancelLook = clock.schedule(() => {
      look(looks + 1);
    }, pause);
  };
  subscribe((state, before) => {
    if (isHealthy(state) && !isHealthy(before)) look();
    const { activeSessionRows: rows } = state;
    if (rows !== before.activeSessionRows && rows.length > 0 && evidence()['local-frame'] === undefined) keep('local-frame');
  });

  return {
    begin(begun) {
      const { 'local-frame': shown } = evidence();
      attempt = { ...BEFORE_THE_FIRST, ...begun };
      // What is on screen stays there.
      if (shown !== undefined) seen = { by: witness(), evidence: { 'local-frame': shown } };
      traces.beginRecoveryTrace(attempt.reason, attempt.id, attempt.startedAt);
    },
    note(name) {
      if (name === 'reply' && attempt.rpcAt === 0) attempt = { ...attempt, rpcAt: clock.wall() };
      if (name === 'event') firstValidatedFrame();
      keep(name);
      if (name === 'event') look();
    },
    attempt: () => attempt,
    layers: () => evaluateReadiness(evidence()),
  };
}
