// How far the stopping of a session has come. Several sources report it; the newest report wins.
import { isRecord, isWhole, present } from '../../../../../lib/json';

const phases = ['idle', 'settling', 'continuing', 'stopped'] as const;

export interface StopEpisode {
  /** A higher epoch is a newer episode. */
  readonly epoch: number;
  readonly ownerEpoch?: number;
  readonly count: 0 | 1 | 2;
  readonly phase: (typeof phases)[number];
  /** Whether the turn can still be stopped. */
  readonly canStop: boolean;
  /** The last stop that the engine took into the episode. */
  readonly lastActionId?: string;
}

/** Within one epoch and count a session moves from settling over continuing to its end. */
function rankOf({ count, phase }: StopEpisode): number {
  if (phase === 'settling') return 1;
  if (phase === 'continuing') return 2;
  return count > 0 ? 3 : 0;
}

function readEpisode(value: unknown): StopEpisode | undefined {
  if (!isRecord(value)) return undefined;
  const { epoch, ownerEpoch, count, lastActionId } = value;
  const phase = phases.find((name) => name === value['phase']);
  if (!isWhole(epoch) || (ownerEpoch !== undefined && !isWhole(ownerEpoch)) || phase === undefined) return undefined;
  if (count !== 0 && count !== 1 && count !== 2) return undefined;
  return {
    epoch,
    ...present({ ownerEpoch }),
    count,
    phase,
    canStop: phase === 'settling' || phase === 'continuing',
    ...(typeof lastActionId === 'string' && lastActionId !== '' ? { lastActionId } : {}),
  };
}

/** The episode to keep; the current one itself when the report is invalid, older or says nothing new. */
export function mergeStopEpisode(current: StopEpisode | undefined, reported: unknown): StopEpisode | undefined {
  const next = readEpisode(reported);
  if (next === undefined || current === undefined) return next ?? current;
  const newer = next.epoch - current.epoch || next.count - current.count || rankOf(next) - rankOf(current);
  const same =
    newer === 0 && next.phase === current.phase && next.ownerEpoch === current.ownerEpoch && next.lastActionId === current.lastActionId;
  return newer < 0 || same ? current : next;
}

/** Whether to offer the stop control, given how many stops of this phone are on their way. */
export function stopControlVisible(episode: StopEpisode | undefined, requestsInFlight: number): boolean {
  return requestsInFlight > 0 || episode?.canStop === true;
}
