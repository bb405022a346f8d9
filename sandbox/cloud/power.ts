// Whether a computer is awake. When it falls asleep every open line to it breaks, from the cloud and at home alike.
import { createLines, lineLost } from '../wire/lines';
import type { Peer } from '../wire/peer';

export interface Power {
  readonly on: boolean;
  turn(on: boolean): void;
  /** The peer as it is reached while there is power. */
  feed(peer: Peer): Peer;
}

/** `turned` ends what does not go through a peer, and begins what has waited. */
export function createPower(on: boolean, turned: (on: boolean) => void): Power {
  const lines = createLines();
  let awake = on;
  return {
    get on() {
      return awake;
    },
    turn(next) {
      awake = next;
      if (!next) lines.break();
      turned(next);
    },
    feed: (peer) => {
      const reached = lines.along(peer);
      return (request) => (awake ? reached(request) : Promise.reject(lineLost()));
    },
  };
}
