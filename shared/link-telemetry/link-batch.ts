// How records travel: some at a time, each checked on both ends by the same rules.
import { utf8ByteLength } from '../../lib/utf8';
import {
  CAND_TYPES,
  CELL_GENS,
  ENDS,
  FAIL_CODES,
  FAMILIES,
  LINK_SCHEMA,
  LINK_SEG_MAX_MS,
  NET_TYPES,
  PC_PRESENCE,
  PLATFORMS,
  PROTOS,
  RESULTS,
  ROUTE_RESULTS,
  ROUTES,
  SEG_KEYS,
  SELECTED_ROUTES,
  TRAFFIC_DIRS,
  TRAFFIC_ROUTES,
  TRIGGERS,
  TRISTATE,
  type LinkRecord,
} from './link-record';
import {
  anything,
  exactly,
  fields,
  flag,
  integer,
  judge,
  list,
  oneOf,
  text,
  withoutAddresses,
  type Check,
  type Verdict,
} from './record-checks';

export interface LinkBatch {
  readonly schema: typeof LINK_SCHEMA;
  readonly records: readonly LinkRecord[];
}

const LINK_BATCH_MAX_RECORDS = 100;
export const LINK_BATCH_MAX_BYTES = 262_144;
/** How many records the service takes from one phone in a day. */
export const LINK_DEVICE_DAILY_LIMIT = 5000;

/** From September 2020 to the end of the century: a clock that was never set is outside. */
export const timeStamp = integer(1_600_000_000_000, 4_102_444_800_000);
const id = text(/^[A-Za-z0-9_-]{8,64}$/);
const duration = integer(0, LINK_SEG_MAX_MS);
const count32 = integer(0, 2_147_483_647);
export const byteCount = integer(0, Number.MAX_SAFE_INTEGER);

const origin = {
  kind: anything,
  event_id: id,
  end: oneOf(ENDS),
  ts: timeStamp,
  app_ver: text(/^[0-9A-Za-z._+()-]{1,40}$/),
  platform: oneOf(PLATFORMS),
  os_major: text(/^[0-9]{1,3}$/),
  device_hash: text(/^[0-9a-f]{16}$/),
  scenario: text(/^[a-z0-9_-]{0,32}$/),
};

const candidates = fields(Object.fromEntries(CAND_TYPES.filter((type) => type !== 'na').map((type) => [type, integer(0, 64)])));

const attempt = fields(
  {
    ...origin,
    attempt_id: id,
    ice_id: text(/^[A-Za-z0-9_-]{1,64}$/),
    trigger: oneOf(TRIGGERS),
    away_ms: count32,
    net: fields({ type: oneOf(NET_TYPES), cell_gen: oneOf(CELL_GENS), vpn: oneOf(TRISTATE), ipv6: oneOf(TRISTATE) }, [
      'type',
      'vpn',
      'ipv6',
    ]),
    routes: list(
      0,
      8,
      fields({ route: oneOf(ROUTES), result: oneOf(ROUTE_RESULTS), code: oneOf(FAIL_CODES), ms: duration }, ['route', 'result']),
    ),
    selected: fields(
      {
        route: oneOf(SELECTED_ROUTES),
        local: oneOf(CAND_TYPES),
        remote: oneOf(CAND_TYPES),
        proto: oneOf(PROTOS),
        family: oneOf(FAMILIES),
        relay_proto: oneOf(PROTOS),
      },
      ['route'],
    ),
    cands: fields({ local: candidates, remote: candidates }),
    seg: fields(Object.fromEntries(SEG_KEYS.map((name) => [name, duration]))),
    result: oneOf(RESULTS),
    fail_code: oneOf(FAIL_CODES),
    banner_shown: flag,
    bootstrap_count: integer(0, 1000),
    resync_full: flag,
    pc_presence: oneOf(PC_PRESENCE),
  },
  ['kind', 'event_id', 'attempt_id', 'end', 'ts', 'app_ver', 'platform', 'device_hash', 'trigger', 'net', 'seg', 'result'],
);

const trafficRow = fields(
  {
    route: oneOf(TRAFFIC_ROUTES),
    category: text(/^[a-z][a-z0-9_.-]{0,39}$/),
    dir: oneOf(TRAFFIC_DIRS),
    bytes: byteCount,
    count: count32,
    peak_bps: byteCount,
  },
  ['route', 'category', 'dir', 'bytes', 'count'],
);

const traffic = fields({ ...origin, window_ms: integer(1000, 86_400_000), rows: list(1, 128, trafficRow) }, [
  'kind',
  'event_id',
  'end',
  'ts',
  'app_ver',
  'platform',
  'device_hash',
  'window_ms',
  'rows',
]);

const record: Check = (value) => {
  const kind = typeof value === 'object' && value !== null && 'kind' in value ? value.kind : undefined;
  const check = kind === 'attempt' ? attempt : kind === 'traffic' ? traffic : undefined;
  if (check === undefined) return { path: '.kind', error: 'expected attempt|traffic' };
  return check(value) ?? withoutAddresses(value);
};

const batch = fields({ schema: exactly(LINK_SCHEMA), records: list(1, LINK_BATCH_MAX_RECORDS, record) }, ['schema', 'records']);

export const validateLinkBatch = (value: unknown): Verdict => judge(batch, value);

/** The very same value, or an error that says where it is no batch. */
export function parseLinkBatch(value: unknown): LinkBatch {
  const verdict = validateLinkBatch(value);
  if (verdict.ok) return value as LinkBatch;
  throw new Error(`link batch invalid at ${verdict.path}: ${verdict.error}`);
}

export const isLinkRecord = (value: unknown): value is LinkRecord => record(value) === undefined;

/** What is around the records in a batch. */
const ENVELOPE_BYTES = 32;

/** Cuts records into batches that the service takes. A single record that is too large is a batch of its own. */
export function chunkLinkRecords(
  records: readonly LinkRecord[],
  maxRecords = LINK_BATCH_MAX_RECORDS,
  maxBytes = LINK_BATCH_MAX_BYTES,
): readonly (readonly LinkRecord[])[] {
  const batches: LinkRecord[][] = [];
  let last: LinkRecord[] = [];
  let bytes = ENVELOPE_BYTES;
  for (const one of records) {
    const size = utf8ByteLength(JSON.stringify(one)) + 1;
    if (last.length === 0 || last.length >= maxRecords || bytes + size > maxBytes) {
      batches.push((last = []));
      bytes = ENVELOPE_BYTES;
    }
    last.push(one);
    bytes += size;
  }
  return batches;
}
