// The line of events has ended by itself: it is opened again, or a road to the computer is looked for (model/after-lost-line.ts).
// Each loss counts as an attempt to connect that has failed, so after four the user is asked.
import type { Core } from '../runtime/core';
import type { Ask } from '../runtime/services';
import type { LookAgain } from './look-again';
import { afterLostLine } from './model/after-lost-line';
import { lostLineReason } from './model/attempt-plan';
import { countAttempt, countLostLine } from './model/episode';
import { RECOVERY_FAILED } from './run-attempt';

/** How it has ended. */
export interface LineEnd {
  readonly message: string;
  /** That of a refusal. */
  readonly status?: number;
  readonly livedMs: number;
}

const REFUSED: readonly unknown[] = [401, 403];
/** After a line that has held for this long, failures are counted anew. */
const STABLE_MS = 15_000;

/** What the log may keep of a failure: no addresses, no tokens. */
const redact = (text: string): string =>
  text
    .replace(/https?:\/\/\S+/gi, '[redacted]')
    .replace(/Bearer\s+\S+/gi, '[redacted]')
    .slice(0, 160);

export function createLostLine(core: Core, ask: Ask<'link', 'catchUp'>, lookAgain: LookAgain, giveUp: () => Promise<unknown>) {
  const { calls, domains, log, read, submit } = core;
  const { connection, ui } = domains;
  const { link } = ask;
  let count = 0;

  /** What it ran on. A channel that has broken takes its line with it. */
  const roadOfNow = () => {
    const { connectionState, transportMode } = read();
    if (transportMode === 'lan-direct') return 'home';
    const hasChannel = calls.transports.getWebRtcTransport()?.isAlive === true;
    return connectionState === 'connected' && (transportMode !== 'webrtc' || hasChannel) ? 'there' : 'gone';
  };

  return {
    async follow({ message, status, livedMs }: LineEnd): Promise<void> {
      const owner = link.signal();
      // Asked at once: the channel may be given up before this is through.
      const road = roadOfNow();
      const isRefused = REFUSED.includes(status);
      const reason = lostLineReason(`${status ?? '-'} ${redact(message)}`);
      log('stream', reason, false);
      const notice = isRefused ? [ui.notice('recovery', RECOVERY_FAILED)] : [];
      const told = [connection.health('reconnecting', { refused: isRefused }), ...notice];
      await submit(told, { givesUp: isRefused ? 'refused' : undefined });
      // What follows would count against another computer.
      if (owner.aborted) return;
      if (link.changeEpisode(countLostLine).hasGivenUp) {
        await giveUp();
        return;
      }
      // Another network may answer at the address of the home by now: it has to prove itself anew.
      if (road === 'home' && !isRefused) await submit([connection.dropLan()], { givesUp: 'road' });
      count = livedMs >= STABLE_MS ? 1 : count + 1;
      const { next, ms } = afterLostLine({ count, isRefused, road });
      if (next === 'search') {
        lookAgain.forRoad(ms, reason);
        return;
      }
      link.changeEpisode(countAttempt);
      lookAgain.forLine(ms, () => {
        ask.later.catchUp.start();
      });
    },
    /** The app has been away: what comes is a new row. */
    startOver() {
      count = 0;
    },
  };
}
