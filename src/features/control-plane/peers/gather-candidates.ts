// Waiting for the ways to reach this phone, which the platform finds one after the other.
import type { Clock } from '../../../../lib/clock';
import type { PeerConnection } from '../../../platform/peer-connection/port';

/** The first way is there by then, or it comes after the offer. */
const ICE_SEED_WAIT_MS = 150;
export const ICE_GATHER_MAX_MS = 3000;

const hasCandidate = ({ localSdp }: PeerConnection): boolean => /^a=candidate:/m.test(localSdp);

/** Settles when `test` holds, after `ms` at the latest, or when the signal aborts. */
function until(connection: PeerConnection, test: () => boolean, clock: Clock, ms: number, signal: AbortSignal): Promise<void> {
  return new Promise((resolve) => {
    const finish = () => {
      forget();
      cancel();
      signal.removeEventListener('abort', finish);
      resolve();
    };
    const look = () => {
      if (test()) finish();
    };
    const forget = connection.listen({ candidate: look, gathering: look });
    const cancel = clock.schedule(finish, ms);
    signal.addEventListener('abort', finish);
    if (signal.aborted) finish();
    else look();
  });
}

/** Settles when no further way will be found. */
export const whenGathered = (connection: PeerConnection, clock: Clock, ms: number, signal: AbortSignal): Promise<void> =>
  until(connection, () => connection.gathering === 'complete', clock, ms, signal);

/** Settles when the offer is worth sending: with the first way, or with what has been found until `ms`. */
export async function whenSeeded(connection: PeerConnection, clock: Clock, ms: number, signal: AbortSignal): Promise<void> {
  const start = clock.monotonic();
  await until(
    connection,
    () => hasCandidate(connection) || connection.gathering === 'complete',
    clock,
    Math.min(ICE_SEED_WAIT_MS, ms),
    signal,
  );
  if (!hasCandidate(connection)) await whenGathered(connection, clock, Math.max(0, ms - (clock.monotonic() - start)), signal);
}
