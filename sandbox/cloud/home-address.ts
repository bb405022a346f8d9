// Where a computer is found in its home network. The router gives it another address now and then.
import { createLines, lineLost } from '../wire/lines';
import type { Peer } from '../wire/peer';

export interface HomeAddress {
  readonly origin: string;
  /** To the other one. Nobody answers at the old one any more. */
  move(): void;
  /** The computer as it is reached at each of its addresses. */
  readonly peers: readonly (readonly [origin: string, peer: Peer])[];
}

export function createHomeAddress(origins: readonly [string, string], peer: Peer): HomeAddress {
  const lines = createLines();
  const reached = lines.along(peer);
  let [origin, other] = origins;
  return {
    get origin() {
      return origin;
    },
    move() {
      [origin, other] = [other, origin];
      lines.break();
    },
    peers: origins.map((own) => [own, (request) => (own === origin ? reached(request) : Promise.reject(lineLost()))]),
  };
}
