// How a reader of the engine's log takes a frame: old, repeated, live, or not of this log at all.

interface LogState {
  readonly logEpoch?: string;
  /** The last sequence number that the engine sends again after a reconnect. */
  readonly replayHighWater: number;
  readonly generation?: number;
}

interface LogFrame {
  readonly logEpoch?: string;
  readonly seq: number;
  readonly generation?: unknown;
}

export function replayCut(log: LogState, frame: LogFrame, committed: number): 'reject-epoch' | 'reject-behind' | 'replay' | 'live' {
  if (frame.logEpoch !== log.logEpoch) return 'reject-epoch';
  if (frame.seq <= committed) return 'reject-behind';
  return frame.seq <= log.replayHighWater ? 'replay' : 'live';
}

export function acceptFrameGeneration(log: LogState, frame: LogFrame): boolean {
  if (typeof frame.generation === 'number' && frame.generation !== log.generation) return false;
  return log.logEpoch === undefined || frame.logEpoch === undefined || log.logEpoch === frame.logEpoch;
}
