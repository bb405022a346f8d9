// Tells the computer of the ways to reach this phone that were found after the offer, and hears of the computer's own.
//
// One update is under way at a time. One that failed goes out again under its number, so that the computer can tell it by that.
import { wait, type Clock } from '../../../../lib/clock';
import { fieldsOf, isText, isWhole, listOf } from '../../../../lib/json';
import type { PeerConnection } from '../../../platform/peer-connection/port';
import { sdpCandidates } from '../diagnostics/model/ice-candidates';
import { whenGathered } from './gather-candidates';

const TRICKLE_FLUSH_MS = 150;
/** Right after the answer the search may end soon, and one update does. */
const TRICKLE_COMPLETE_GRACE_MS = 250;
const LONGEST_CANDIDATE = 2048;

export interface TrickleUpdate {
  readonly seq: number;
  readonly candidates: readonly string[];
  /** There will be no others. */
  readonly complete: boolean;
}

interface TrickleOptions {
  readonly connection: PeerConnection;
  readonly clock: Clock;
  /** Answers the reply's body; fails when the computer did not take the update. */
  readonly send: (update: TrickleUpdate) => Promise<unknown>;
  /** One of the computer's own ways. */
  readonly found: (candidate: string) => void;
  readonly signal: AbortSignal;
}

/** Settles when both sides know everything, or when the signal aborts. */
export async function trickle({ connection, clock, send, found, signal }: TrickleOptions): Promise<void> {
  const acknowledged = new Set<string>();
  const sent: TrickleUpdate[] = [];
  let again: TrickleUpdate | undefined;
  let isComplete = false;

  const next = (): TrickleUpdate | undefined => {
    const candidates = sdpCandidates(connection.localSdp).filter((text) => text.length <= LONGEST_CANDIDATE && !acknowledged.has(text));
    const complete = connection.gathering === 'complete' && !isComplete;
    if (candidates.length === 0 && !complete) return undefined;
    const update = { seq: sent.length + 1, candidates, complete };
    sent.push(update);
    return update;
  };

  await whenGathered(connection, clock, TRICKLE_COMPLETE_GRACE_MS, signal);
  while (!signal.aborted) {
    const update = again ?? next();
    if (update === undefined) {
      if (isComplete) return;
      await changed(connection, signal);
      continue;
    }
    again = undefined;
    try {
      const { candidates, resend } = fieldsOf(await send(update));
      for (const text of update.candidates) acknowledged.add(text);
      isComplete ||= update.complete;
      for (const text of listOf(candidates)) if (isText(text)) found(text);
      again = sent.find(({ seq }) => seq === listOf(resend).find((wanted) => isWhole(wanted) && wanted > 0 && wanted <= sent.length));
    } catch {
      again = update;
    }
    await wait(clock, TRICKLE_FLUSH_MS, signal).catch(() => undefined);
  }
}

/** Settles with one more way, with the end of the search, or when the signal aborts. */
function changed(connection: PeerConnection, signal: AbortSignal): Promise<void> {
  return new Promise((resolve) => {
    const finish = () => {
      forget();
      signal.removeEventListener('abort', finish);
      resolve();
    };
    const forget = connection.listen({ candidate: finish, gathering: finish });
    signal.addEventListener('abort', finish);
    if (signal.aborted) finish();
  });
}
