// The clocks of phone and computer may be minutes or a day apart. How far the computer's is ahead is told by the times of its events, so
// that what it has dated is compared with its own time (`computerNow` of the core).
import { isTime } from '../../../../lib/json';
import type { Core } from '../runtime/core';
import type { ReadFrame } from './model/read-frame';

/** Nothing is on its way for longer, unless it has waited for the phone. */
const TRAVEL_MS = 5000;

/** Answers who hears each frame. `isSignOfLife`: it tells of no event. */
export function createComputerClock({ clock, domains, eventScope, read, submit }: Core) {
  const { mobileSync } = domains;
  /** An event that the line has missed may be long past: the computer's clock is so far ahead at least. */
  const isPast = (seq = 0) => seq <= (mobileSync.cursor()?.consumer.status().lastBaseline?.seq ?? Infinity);

  return ({ envelope: { ts }, seq }: ReadFrame, isSignOfLife: boolean): void => {
    if (!isTime(ts)) return;
    const aheadMs = ts - clock.wall();
    const change = aheadMs - read().computerAheadMs;
    if (Math.abs(change) <= TRAVEL_MS || (change < 0 && !isSignOfLife && isPast(seq))) return;
    const scope = eventScope();
    void submit([mobileSync.setComputerAhead(aheadMs, () => eventScope() === scope)]);
  };
}
