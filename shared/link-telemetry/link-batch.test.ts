import { expect, it } from 'vitest';
import { chunkLinkRecords, isLinkRecord, parseLinkBatch, validateLinkBatch } from './link-batch';
import type { AttemptRecord, LinkRecord, TrafficRecord } from './link-record';
import { validateTurnUsageBatch } from './turn-usage';

const origin = {
  event_id: 'e1234567',
  end: 'phone',
  ts: 1_700_000_000_000,
  app_ver: '1.2.3.4+production',
  platform: 'android',
  device_hash: '0123456789abcdef',
} as const;
const attempt: AttemptRecord = {
  kind: 'attempt',
  ...origin,
  attempt_id: 'a1234567',
  trigger: 'cold',
  net: { type: 'wifi', vpn: 'no', ipv6: 'unknown' },
  routes: [{ route: 'lan', result: 'fail', code: 'ticket', ms: 3 }],
  cands: { local: { host: 2 } },
  seg: {},
  result: 'ok',
};
const row = { route: 'lan', category: 'rest.other', dir: 'up', bytes: 1, count: 1 } as const;
const traffic: TrafficRecord = { kind: 'traffic', ...origin, window_ms: 1000, rows: [row] };
const { seg: _, ...unmeasured } = attempt;
const send = (...records: readonly unknown[]) => ({ schema: 2, records });

it.each<[what: string, batch: unknown, fault: string]>([
  ['nothing', null, '$ expected object'],
  ['another schema', { schema: 1, records: [] }, '$.schema expected 2'],
  ['a field too many, before the schema', { schema: 1, records: [], more: 1 }, '$.more unknown field'],
  ['no records', send(), '$.records expected array of 1..100'],
  ['too many records', send(...Array<unknown>(101).fill(attempt)), '$.records expected array of 1..100'],
  ['another kind', send({ ...attempt, kind: 'turn' }), '$.records[0].kind expected attempt|traffic'],
  ['a field of the other kind', send(attempt, { ...traffic, trigger: 'cold' }), '$.records[1].trigger unknown field'],
  ['a missing field, before wrong values', send({ ...unmeasured, end: 'tv' }), '$.records[0].seg required'],
  ['null for an optional field', send({ ...attempt, away_ms: null }), '$.records[0].away_ms expected integer 0..2147483647'],
  ['a segment too long', send({ ...attempt, seg: { total: 600_001 } }), '$.records[0].seg.total expected integer 0..600000'],
  ['an odd hash', send({ ...traffic, device_hash: 'X' }), '$.records[0].device_hash expected string matching /^[0-9a-f]{16}$/'],
  [
    'an unknown route',
    send({ ...attempt, routes: [{ route: 'sea', result: 'ok' }] }),
    '$.records[0].routes[0].route expected one of lan|direct|relay|tunnel',
  ],
  ['a count of no type', send({ ...attempt, cands: { local: { na: 1 } } }), '$.records[0].cands.local.na unknown field'],
  [
    'an address in a category',
    send({ ...traffic, rows: [row, { ...row, category: 'x10.0.0.1' }] }),
    '$.records[0].rows[1].category IP-shaped value',
  ],
])('refuses a batch with %s', (_what, batch, expected) => {
  const verdict = validateLinkBatch(batch);
  expect(verdict.ok ? 'accepted' : `${verdict.path} ${verdict.error}`).toBe(expected);
});

it('takes both kinds, though a version looks like an address', () => {
  const batch = send(attempt, traffic);
  expect(parseLinkBatch(batch)).toBe(batch);
  expect(() => parseLinkBatch(send({}))).toThrow('link batch invalid at $.records[0].kind: expected attempt|traffic');
  expect([isLinkRecord(attempt), isLinkRecord([attempt])]).toEqual([true, false]);
});

it('cuts records into batches by number and by bytes', () => {
  const sizes = (records: readonly LinkRecord[]) => chunkLinkRecords(records).map(({ length }) => length);
  const large = { ...traffic, rows: [{ ...row, category: 'x'.repeat(100_000 - JSON.stringify(traffic).length + row.category.length) }] };
  expect(JSON.stringify(large)).toHaveLength(100_000);
  expect([sizes([]), sizes(Array<LinkRecord>(250).fill(attempt)), sizes([large, large, large])]).toEqual([[], [100, 100, 50], [2, 1]]);
});

it('checks what relays report', () => {
  const counters = { client_rp: 1, client_rb: 1, client_sp: 1, client_sb: 1, peer_rp: 1, peer_rb: 1, peer_sp: 1, peer_sb: 1 };
  const session = {
    session_id: '1',
    user_id: 'u',
    transport: 'udp',
    started_at: 1_700_000_000_001,
    updated_at: 1_700_000_000_001,
    closed: true,
  };
  const check = (changes: object) => validateTurnUsageBatch({ schema: 2, node: 'n1', sessions: [{ ...session, ...counters, ...changes }] });
  expect(check({})).toEqual({ ok: true });
  expect(check({ updated_at: 1_700_000_000_000, closed: 1 })).toEqual({
    ok: false,
    path: '$.sessions[0].updated_at',
    error: 'before started_at',
  });
  expect(check({ peer_sb: undefined })).toEqual({ ok: false, path: '$.sessions[0].peer_sb', error: 'required' });
});
