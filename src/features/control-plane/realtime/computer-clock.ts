// The clocks of phone and computer may be minutes or a day apart. How far the computer's is ahead is told by the times of its events, so
// that what it has dated is compared with its own time (`computerNow` of the core).
import { isTime } from '../../../../lib/json';
import type { Core } from '../runtime/core';
import type { ReadFrame } from './model/read-frame';

/** A smaller difference between the clocks shows nowhere. */
const SEEN_MS = 1000;
/** Nothing is on its way for longer, unless its line stands still. */
const TRAVEL_MS = 5000;
/** A line that stands still for longer is given up. */
const STALL_MS = 90_000;

/** Answers who hears each frame of one computer. `isSignOfLife`: it tells of no event. */
export function createComputerClock({ clock, domains, eventScope, read, submit }: Core) {
  const { mobileSync } = domains;
  /** An event that the line has missed may be long past. */
  const isPast = (seq = 0) => seq <= (mobileSync.cursor()?.consumer.status().lastBaseline?.seq ?? Infinity);
  /** When a time has last fitted, by the monotonic clock. */
  let fittedAt = -Infinity;

  return ({ envelope: { ts }, seq }: ReadFrame, isSignOfLife: boolean): void => {
    if (!isTime(ts)) return;
    const now = clock.monotonic();
    const aheadMs = ts - clock.wall();
    const change = aheadMs - read().computerAheadMs;
    // What comes late says only that the computer's clock is so far ahead at least.
    const isLess = change < -TRAVEL_MS;
    if (isLess && (now - fittedAt < STALL_MS || (!isSignOfLife && isPast(seq)))) return;
    fittedAt = now;
    if (!isLess && change < SEEN_MS) return;
    const scope = eventScope();
    void submit([mobileSync.setComputerAhead(aheadMs, () => eventScope() === scope)]);
  };
}
