import type { Clock } from '../../../../../lib/clock';
import type { Random } from '../../../../../lib/random';

const LONGEST = 64;
/** Four digits. */
const SERIALS = 36 ** 4;

export type NewLinkId = (prefix: string) => string;

/** Ids that differ between phones, and on one phone even when its clock stands still. */
export function createLinkIds(clock: Pick<Clock, 'wall'>, random: Random): NewLinkId {
  let serial = 0;
  return (prefix) => {
    serial = (serial + 1) % SERIALS;
    const chance = random().toString(36).slice(2, 10);
    return `${prefix}${clock.wall().toString(36)}${chance}${serial.toString(36)}`.slice(0, LONGEST);
  };
}
