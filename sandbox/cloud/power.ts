// Whether a computer is awake. When it falls asleep every open line to it breaks, from the cloud and at home alike.
import { createLines, lineLost } from '../wire/lines';
import type { Peer } from '../wire/peer';

export interface Power {
  readonly on: boolean;
  turn(on: boolean): void;
  /** The peer as it is reached while there is power. */
  feed(peer: Peer): Peer;
}

/** `fallsAsleep` ends what does not go through a peer. */
export function createPower(on: boolean, fallsAsleep: () => void): Power {
  const lines = createLines();
  let awake = on;
  return {
    get on() {
      return awake;
    },
    turn(next) {
      awake = next;
      if (next) return;
      lines.break();
      fallsAsleep();
    },
    feed: (peer) => {
      const reached = lines.along(peer);
      return (request) => (awake ? reached(request) : Promise.reject(lineLost()));
    },
  };
}
