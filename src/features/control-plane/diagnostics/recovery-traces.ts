// One record for each way back to the computer: why it was looked for, when it answered, and when the app was in step again.
// People who support the app read them; the app itself never does.
//
// One trace at a time, for the whole process. Nothing here ever fails.
import type { Clock } from '../../../../lib/clock';
import { listOf } from '../../../../lib/json';
import { loadStateFile, saveStateFile } from '../../../../lib/state-file';
import type { Files } from '../../../platform/files/port';
import type { NativeProofs } from '../../../platform/native-proofs/port';
import { RecoveryReason } from '../core/recovery-reason';
import type { StartupMark, StartupTiming } from '../runtime/startup-timing';
import type { LinkTelemetryHost } from './link-telemetry-host';
import { addSample, cleanSample, type TraceObservation, type TraceStage } from './model/trace-sample';

const MAX_TRACES = 200;
const SAVE_AFTER_MS = 1000;

/** What the ledger of events says of itself. */
interface SyncFacts {
  readonly syncReady: boolean;
  readonly degraded: boolean;
  readonly cursor: number;
  readonly head: number;
  readonly pending: number;
  readonly unknown: number;
}

export interface RecoveryTrace {
  readonly id: string;
  readonly build: string;
  readonly reason: string;
  readonly startedAt: number;
  readonly phase: 'connecting' | 'local-ready' | 'ready' | 'failed';
  readonly startup: StartupTiming;
  /** The computer's first answer. */
  readonly rpcAt?: number;
  /** Its first event. */
  readonly streamAt?: number;
  readonly route?: string;
  /** From when on all that is shown is known to be true. */
  readonly readyAt?: number;
  readonly sync?: SyncFacts;
  readonly syncObservedAt?: number;
  readonly error?: string;
  readonly observation?: TraceObservation;
}

/** Written by the attempt before, and true for it only. */
const ofOneAttempt: readonly StartupMark[] = [
  'syncFactsCommitStartedAt',
  'syncFactsCommittedAt',
  'syncCursorCommitStartedAt',
  'syncCursorCommittedAt',
  'snapshotSyncCompleteAt',
  'streamOpenStartedAt',
  'streamOpenDispatchedAt',
  'nativeSseOpenAt',
  'nativeSseFrameAt',
  'nativeSseDispatchMs',
  'nativeSseFirstFrameAt',
  'nativeSseFirstFrameDispatchMs',
];
const nativeStamps = ['applicationStartedAt', 'rtcInitStartedAt', 'rtcInitFinishedAt', 'foregroundAt'] as const;

interface RecoveryTracesDeps {
  readonly clock: Clock;
  readonly files: Files;
  readonly proofs: NativeProofs | null;
  readonly timing: StartupTiming;
  readonly build: string;
  readonly telemetry: Pick<LinkTelemetryHost, 'beginLinkAttempt' | 'markLinkSeg' | 'markLinkFrame' | 'failLinkAttempt'>;
}

const idOf = (attempt: number, startedAt: number) => `${startedAt}-${attempt}`;

export function createRecoveryTraces({ clock, files, proofs, timing, build, telemetry }: RecoveryTracesDeps) {
  const uri = `${files.documentDirectory}connection-recovery.json`;
  let trace: RecoveryTrace | undefined;
  let isObserved = false;
  /** The stages of this trace that have their sample. */
  let sampled = new Set<TraceStage>();
  let saved: readonly unknown[] | undefined;
  let isSaving = false;

  const quietly = <T>(run: () => T): T | undefined => {
    try {
      return run();
    } catch {
      return undefined;
    }
  };

  /** The whole file is written at once, so changes are gathered. */
  const saveSoon = () => {
    if (isSaving) return;
    isSaving = true;
    clock.schedule(() => {
      isSaving = false;
      quietly(() => {
        saveStateFile(files, uri, JSON.stringify(saved));
      });
    }, SAVE_AFTER_MS);
  };
  const persist = (current: RecoveryTrace) => {
    if (proofs !== null) {
      quietly(() => {
        proofs.recordTrace(JSON.stringify(current));
      });
      return;
    }
    saved ??= listOf(quietly(() => JSON.parse(loadStateFile(files, uri) ?? '[]') as unknown));
    const others = saved.filter((other) => (other as Partial<RecoveryTrace> | null)?.id !== current.id);
    saved = [...others, current].slice(-MAX_TRACES);
    saveSoon();
  };
  const update = (changes: Partial<RecoveryTrace>) => {
    if (trace === undefined) return;
    trace = { ...trace, ...changes, startup: { ...timing } };
    persist(trace);
  };

  const isCurrent = (attempt: number, startedAt: number) => trace?.id === idOf(attempt, startedAt) && trace.readyAt === undefined;
  const needsRecoveryReadiness = (attempt: number, startedAt: number) =>
    isCurrent(attempt, startedAt) && (trace?.phase === 'connecting' || trace?.phase === 'ready');

  return {
    beginRecoveryTrace(reason: string, attempt: number, startedAt: number): void {
      telemetry.beginLinkAttempt(reason, startedAt, timing.foregroundAwayMs);
      isObserved = quietly(() => proofs?.getProof().qaTracingAllowed) === true;
      sampled = new Set();
      for (const mark of ofOneAttempt) delete timing[mark];
      if (reason !== RecoveryReason.Foreground) delete timing.foregroundAwayMs;
      trace = { id: idOf(attempt, startedAt), build, reason, startedAt, phase: 'connecting', startup: { ...timing } };
      if (proofs !== null) persist(trace);
    },
    /** What was saved on the phone is on screen. */
    completeLocalStartupTrace(): void {
      if (trace?.reason !== RecoveryReason.LocalPreparation) return;
      telemetry.markLinkSeg('local_visible');
      update({ phase: 'local-ready' });
    },
    /** The first event has come. Only the first counts. */
    completeRecoveryTrace(rpcAt: number, streamAt: number, route: string): void {
      if (trace === undefined || trace.streamAt !== undefined) return;
      telemetry.markLinkFrame(route);
      const proof = quietly(() => proofs?.getProof());
      for (const stamp of nativeStamps) {
        const at = proof?.[stamp];
        if (typeof at === 'number') timing[stamp] = at;
      }
      update({ rpcAt, streamAt, route, ...(trace.phase === 'failed' ? {} : { phase: 'ready' }) });
    },
    /** Whether this attempt still has to show that the app is in step. */
    needsRecoveryReadiness,
    verifyRecoveryTrace(attempt: number, startedAt: number, observedAt: number, facts: SyncFacts): void {
      if (!needsRecoveryReadiness(attempt, startedAt)) return;
      const { syncReady, degraded, pending, unknown } = facts;
      const isTrue = trace?.phase === 'ready' && syncReady && !degraded && pending === 0 && unknown === 0;
      const readyAt = Math.max(trace?.streamAt ?? observedAt, observedAt);
      update({ ...(isTrue ? { readyAt } : {}), sync: { ...facts }, syncObservedAt: observedAt });
    },
    failRecoveryTrace(error: string): void {
      telemetry.failLinkAttempt(error);
      if (trace?.readyAt === undefined) update({ phase: 'failed', error });
    },

    canObserveRecoveryTrace: (attempt: number, startedAt: number): boolean => isObserved && isCurrent(attempt, startedAt),
    /** Adds what `build` sees at this stage, where the phone lets testers look on. Each stage once. */
    observeRecoveryTrace(attempt: number, startedAt: number, stage: TraceStage, build: () => unknown): void {
      if (!isObserved || !isCurrent(attempt, startedAt) || sampled.has(stage)) return;
      const hasFailed =
        trace?.phase === 'failed' || trace?.observation?.samples.some(({ stage: s, failed }) => s === 'settled' && failed === true);
      // That the computer was heard in the end is news only after a failure.
      if (stage === 'accepted' && hasFailed !== true) return;
      const begun = sampled;
      const sample = quietly(() => cleanSample(stage, build()));
      // Another trace may have begun while the sample was taken.
      if (sample === undefined || trace === undefined || begun !== sampled) return;
      sampled.add(stage);
      const observation = addSample(trace.observation, sample);
      if (observation === undefined) return;
      trace = { ...trace, observation };
      if (stage === 'accepted' || stage === 'settled') persist(trace);
    },
  };
}
