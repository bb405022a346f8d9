// The link service, at the account service's address: it gathers how connecting went and tells each user of their own.
import { DAY, HOUR } from '../../lib/clock';
import type { Clock } from '../../lib/clock';
import { LINK_BATCH_MAX_BYTES, LINK_DEVICE_DAILY_LIMIT, validateLinkBatch, type LinkBatch } from '../../shared/link-telemetry/link-batch';
import type { LinkRecord } from '../../shared/link-telemetry/link-record';
import { json } from '../wire/reply';
import type { Call, Handler } from '../wire/routes';
import type { Person } from './people';
import { createRelayAllowance } from './relay-allowance';

const WEEK = 7 * DAY;
/** The service's days begin at midnight in China. */
const TIME_ZONE = 8 * HOUR;

interface LinkServiceOptions {
  readonly clock: Clock;
  readonly personOf: (call: Call) => Person;
}

export function createLinkService({ clock, personOf }: LinkServiceOptions) {
  const records = new Map<number, LinkRecord[]>();
  /** How many records came from a phone on a day. */
  const taken = new Map<string, number>();
  // Stores the new list under the user's id before returning it, so that later pushes and splices
  // act on the stored array; a bare empty array would lose them.
  const of = (call: Call) => {
    const { id } = personOf(call);
    const own = records.get(id) ?? [];
    records.set(id, own);
    return own;
  };
  const isWithinLimit = (sent: readonly LinkRecord[]) => {
    // Adding eight hours before the division moves the change of day to 16:00 UTC. The whole batch
    // counts against the device of its first record.
    const key = `${Math.floor((clock.wall() + TIME_ZONE) / DAY)} ${sent[0]?.device_hash}`;
    const count = (taken.get(key) ?? 0) + sent.length;
    // A refused batch leaves the count as it was, so a smaller one may still fit that day.
    if (count <= LINK_DEVICE_DAILY_LIMIT) taken.set(key, count);
    return count <= LINK_DEVICE_DAILY_LIMIT;
  };
  const relay = createRelayAllowance(clock);
  /** Whether phones are led to a line. */
  const lines = { useLink: false };
  const routes: Readonly<Record<string, Handler>> = {
    ...relay.routes,
    'GET /link/v1/control/discovery': ({ url }) =>
      json({ status: 'healthy', useLink: lines.useLink, endpoints: lines.useLink ? [`${url.origin}/`] : [] }),
    'POST /link/v1/telemetry': (call) => {
      const own = of(call);
      if (call.body.length > LINK_BATCH_MAX_BYTES) return json({ error: 'batch_too_large' }, 413);
      const verdict = validateLinkBatch(call.input);
      if (!verdict.ok) return json({ error: 'invalid_batch', message: `${verdict.path}: ${verdict.error}` }, 400);
      const { records: sent } = call.input as unknown as LinkBatch;
      if (!isWithinLimit(sent)) return json({ error: 'daily_limit' }, 429);
      // The daily count above includes resent records, but a known event_id is not stored again;
      // the reply still names the full batch size, so a retry reads like the first attempt.
      const known = new Set(own.map((record) => record.event_id));
      own.push(...sent.filter((record) => !known.has(record.event_id)));
      return json({ accepted: sent.length });
    },
    'DELETE /link/v1/me/telemetry': (call) => {
      // Splicing empties the same array that the map holds and yields what was removed. A second
      // call deletes 0 and says idempotent. The daily counts stay.
      const deleted = of(call).splice(0).length;
      return json({ deleted, idempotent: deleted === 0 });
    },
    'GET /link/v1/me/metrics/failure-summary': (call) => {
      const to = clock.wall();
      const from = to - WEEK;
      // Slots begin on full hours. With the clock at 10:30 the first starts at 10:00 a week
      // earlier, 168.5 hours back, which makes 169 slots; on an exact hour there are 168.
      const first = Math.floor(from / HOUR) * HOUR;
      const hours = Array.from({ length: Math.ceil((to - first) / HOUR) }, (_, at) => ({
        hour: first + at * HOUR,
        attempts: 0,
        failures: 0,
      }));
      for (const record of of(call)) {
        if (record.kind !== 'attempt') continue;
        // A record from before the first slot gives a negative index and one from after the last
        // an index past the end; both read as undefined and are skipped.
        const slot = hours[Math.floor((record.ts - first) / HOUR)];
        if (slot === undefined) continue;
        slot.attempts++;
        if (record.result === 'fail') slot.failures++;
      }
      const sum = (field: 'attempts' | 'failures') => hours.reduce((total, slot) => total + slot[field], 0);
      return json({ from, to, attempts: sum('attempts'), failures: sum('failures'), hours });
    },
  };
  return { routes, relay, lines };
}
