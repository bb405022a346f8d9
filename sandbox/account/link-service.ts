// The link service, at the account service's address: it gathers how connecting went and tells each user of their own.
import type { Clock } from '../../lib/clock';
import { isRecord, type JsonRecord } from '../../lib/json';
import { json } from '../wire/reply';
import type { Call, Handler } from '../wire/routes';
import type { Person } from './people';

const HOUR = 3_600_000;
const WEEK = 168 * HOUR;

interface LinkServiceOptions {
  readonly clock: Clock;
  readonly personOf: (call: Call) => Person;
}

export function createLinkService({ clock, personOf }: LinkServiceOptions) {
  const records = new Map<number, JsonRecord[]>();
  const of = (call: Call) => {
    const { id } = personOf(call);
    const own = records.get(id) ?? [];
    records.set(id, own);
    return own;
  };
  const routes: Readonly<Record<string, Handler>> = {
    'POST /link/v1/telemetry': (call) => {
      const { schema, records: sent } = call.input;
      const valid = schema === 2 && Array.isArray(sent) && sent.length > 0 && sent.length <= 100 && sent.every(isRecord);
      if (!valid) return json({ error: 'invalid_batch' }, 400);
      const own = of(call);
      const known = new Set(own.map((record) => record['event_id']));
      own.push(...(sent as JsonRecord[]).filter((record) => !known.has(record['event_id'])));
      return json({ accepted: sent.length });
    },
    'DELETE /link/v1/me/telemetry': (call) => {
      const deleted = of(call).splice(0).length;
      return json({ deleted, idempotent: deleted === 0 });
    },
    'GET /link/v1/me/metrics/failure-summary': (call) => {
      const to = clock.wall();
      const from = to - WEEK;
      const first = Math.floor(from / HOUR) * HOUR;
      const hours = Array.from({ length: Math.ceil((to - first) / HOUR) }, (_, at) => ({
        hour: first + at * HOUR,
        attempts: 0,
        failures: 0,
      }));
      for (const record of of(call)) {
        const slot = record['kind'] === 'attempt' ? hours[Math.floor((Number(record['ts']) - first) / HOUR)] : undefined;
        if (slot === undefined) continue;
        slot.attempts++;
        if (record['result'] === 'fail') slot.failures++;
      }
      const sum = (field: 'attempts' | 'failures') => hours.reduce((total, slot) => total + slot[field], 0);
      return json({ from, to, attempts: sum('attempts'), failures: sum('failures'), hours });
    },
  };
  return { routes };
}
