// Times the stages of one load or commit of a checkpoint, for an observer. Without one, nothing is recorded.
import type { Clock } from '../../../../../lib/clock';
import type { Random } from '../../../../../lib/random';

interface CheckpointStageRecord {
  readonly stage: string;
  readonly startedAt: number;
  /** The sum over all finished starts; parallel ones add up, so it may exceed the time that passed. */
  readonly durationMs: number;
  readonly count: number;
  readonly bytes: number;
  readonly starts: number;
  readonly finishes: number;
  readonly failures: number;
  /** Present while nothing of the stage is running. */
  readonly endedAt?: number;
}

export interface CheckpointObservationRecord {
  readonly id: string;
  readonly startedAt: number;
  readonly at: number;
  readonly kind: 'load' | 'commit';
  /** Whether the owner's new manifest is in force. */
  readonly durable: boolean;
  readonly stages: readonly CheckpointStageRecord[];
}

export type CheckpointObserver = (record: CheckpointObservationRecord) => void;

export interface CheckpointObservation {
  /** The result ends this start, once; "error" counts a failure. */
  start(stage: string, count?: number, bytes?: number): (result?: 'ok' | 'error') => void;
  published(): void;
  /** Runs a job inside a start. */
  run<T>(stage: string, count: number, bytes: number, job: () => Promise<T>): Promise<T>;
}

interface CheckpointObserving {
  readonly observer: CheckpointObserver | undefined;
  readonly clock: Pick<Clock, 'wall'>;
  readonly random: Random;
}

let operations = 0;

export function createSnapshotCheckpointObservation(
  { observer, clock, random }: CheckpointObserving,
  kind: CheckpointObservationRecord['kind'],
): CheckpointObservation {
  const startedAt = clock.wall();
  const id = `checkpoint-${startedAt.toString(36)}-${(++operations).toString(36)}-${random().toString(36).slice(2, 10)}`;
  const stages = new Map<string, CheckpointStageRecord>();
  let durable = false;

  const emit = () => {
    try {
      observer?.({ id, startedAt, at: clock.wall(), kind, durable, stages: [...stages.values()] });
    } catch {
      // Watching must not change what is watched.
    }
  };

  const start: CheckpointObservation['start'] = (stage, count = 0, bytes = 0) => {
    if (observer === undefined) return () => undefined;
    const began = clock.wall();
    const fresh = { stage, startedAt: began, durationMs: 0, count: 0, bytes: 0, starts: 0, finishes: 0, failures: 0 };
    const { endedAt: _, ...known } = stages.get(stage) ?? { ...fresh, endedAt: undefined };
    stages.set(stage, { ...known, count: known.count + count, bytes: known.bytes + bytes, starts: known.starts + 1 });
    emit();
    let running = true;
    return (result = 'ok') => {
      const now = stages.get(stage);
      if (!running || now === undefined) return;
      running = false;
      const endedAt = clock.wall();
      const { durationMs, finishes, failures } = now;
      stages.set(stage, {
        ...now,
        durationMs: durationMs + endedAt - began,
        finishes: finishes + 1,
        failures: failures + (result === 'error' ? 1 : 0),
        endedAt,
      });
      emit();
    };
  };

  return {
    start,
    published() {
      durable = true;
      emit();
    },
    async run(stage, count, bytes, job) {
      const finish = start(stage, count, bytes);
      try {
        const result = await job();
        finish();
        return result;
      } catch (error) {
        finish('error');
        throw error;
      }
    },
  };
}
