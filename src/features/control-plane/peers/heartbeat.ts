// Notices when a data channel has died without a word: after a long silence, or when calls time out one after another.
//
// Silence is measured on the clock that nobody can set, so a change of the phone's time does not end a working channel.
import type { Clock } from '../../../../lib/clock';

export interface HeartbeatPace {
  /** How often the channel is looked at. */
  readonly heartbeatTickMs: number;
  /** After how long without traffic the computer is asked for a sign of life. */
  readonly heartbeatIdleMs: number;
  /** After how long without a word from it the channel is dead. */
  readonly zombieDeclareMs: number;
}

export const DEFAULT_HEARTBEAT: HeartbeatPace = { heartbeatTickMs: 25_000, heartbeatIdleMs: 20_000, zombieDeclareMs: 75_000 };

/** How many calls in a row may go without an answer. */
const DEAD_TIMEOUT_STREAK = 3;
const ALIVE_WITHIN_MS = 90_000;

interface HeartbeatOptions extends HeartbeatPace {
  readonly clock: Clock;
  readonly probe: () => void;
  /** The channel is dead, and why, for the log. */
  readonly declareDead: (reason: string) => void;
}

export function createHeartbeat(options: HeartbeatOptions) {
  const { clock, probe, declareDead, heartbeatTickMs, heartbeatIdleMs, zombieDeclareMs } = options;
  let lastReceivedAt = clock.monotonic();
  let lastActivityAt = lastReceivedAt;
  let consecutiveTimeouts = 0;
  let cancelTick: (() => void) | undefined;
  let hasStopped = false;

  const silentMs = () => clock.monotonic() - lastReceivedAt;
  const tick = () => {
    cancelTick = undefined;
    if (silentMs() >= zombieDeclareMs) {
      declareDead(`心跳 ${Math.round(zombieDeclareMs / 1000)}s 无回包(主动判死)`);
      return;
    }
    if (clock.monotonic() - lastActivityAt >= heartbeatIdleMs) {
      probe();
      lastActivityAt = clock.monotonic();
    }
    heartbeat.resume();
  };

  const heartbeat = {
    silentMs,
    isAlive: () => silentMs() < ALIVE_WITHIN_MS,
    sent(): void {
      lastActivityAt = clock.monotonic();
    },
    received(): void {
      lastReceivedAt = clock.monotonic();
      lastActivityAt = lastReceivedAt;
      consecutiveTimeouts = 0;
    },
    /** A call went without an answer. */
    timedOut(): void {
      consecutiveTimeouts++;
      if (consecutiveTimeouts >= DEAD_TIMEOUT_STREAK && silentMs() > 2 * heartbeatTickMs)
        declareDead(`rtc_request_timeout×${consecutiveTimeouts}`);
    },
    pause(): void {
      cancelTick?.();
      cancelTick = undefined;
    },
    resume(): void {
      if (!hasStopped) cancelTick ??= clock.schedule(tick, heartbeatTickMs);
    },
    stop(): void {
      hasStopped = true;
      heartbeat.pause();
    },
  };
  heartbeat.resume();
  return heartbeat;
}
export type Heartbeat = ReturnType<typeof createHeartbeat>;
