// What the relay carries a day for everybody who has a grant: reserved before a file goes, given back when it did not.
import { DAY } from '../../lib/clock';
import type { Clock } from '../../lib/clock';
import { json } from '../wire/reply';
import type { Call, Handler } from '../wire/routes';

const DAILY_BYTES = 20_000_000;

export type RelayAllowance = ReturnType<typeof createRelayAllowance>;

export function createRelayAllowance(clock: Clock) {
  const reserved = new Map<string, number>();
  // Handed out as a live object: whoever changes it steers the next status and reservation. Any
  // congestion text but the empty one refuses all reservations and becomes their error.
  const manners = { left: DAILY_BYTES, congestion: '' };
  // The next midnight in UTC, always ahead of now: at exactly midnight it is a full day away.
  const resetAt = () => (Math.floor(clock.wall() / DAY) + 1) * DAY;
  const status = () => ({
    kind: 'daily-quota',
    remainingBytes: manners.left,
    resetAt: resetAt(),
    ...(manners.congestion === '' ? {} : { congestion: manners.congestion, retryAfterMs: 12_000 }),
  });
  // Repeating an id with the same bytes costs nothing more: 5,000,000 of 20,000,000 leaves
  // 15,000,000 after the first call and after the second.
  const reserve = (id: string, bytes: number) => {
    if (manners.congestion !== '' || bytes > manners.left) return false;
    if (!reserved.has(id)) manners.left -= bytes;
    reserved.set(id, bytes);
    return true;
  };
  // An unknown id gives back 0, and so does a second release, because the first one deletes the
  // entry.
  const release = (id: string) => {
    manners.left += reserved.get(id) ?? 0;
    reserved.delete(id);
  };
  const granted =
    (handler: Handler): Handler =>
    (call: Call) =>
      call.headers['authorization']?.startsWith('Bearer grant.') === true ? handler(call) : json({ error: 'grant_invalid' }, 401);

  const routes: Readonly<Record<string, Handler>> = {
    'GET /link/v1/relay-quota/status': granted(() => json(status())),
    'POST /link/v1/relay-quota/reserve': granted((call) => {
      const id = call.text('reservationId');
      const bytes = Number(call.input['bytes']);
      // Read before the attempt, which changes nothing when it fails; a success calls status again
      // to show the reduced rest.
      const { remainingBytes, ...facts } = status();
      if (!reserve(id, bytes)) return json({ error: manners.congestion || 'quota_short', remainingBytes, ...facts }, 429);
      return json({ reservation: { id, bytes }, status: status() });
    }),
    'POST /link/v1/relay-quota/release': granted((call) => {
      release(call.text('reservationId'));
      return json({ released: true });
    }),
  };
  return { routes, manners, reserve, release };
}
