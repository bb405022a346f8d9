import { expect, it } from 'vitest';
import { createManualClock } from '../../../../lib/manual-clock';
import { createEventConsumer } from './event-consumer';
import type { EventPolicy } from './model/event-policy';
import type { EventSink } from './model/event-sink';
import type { ResyncRequest } from './model/resync';

interface Deferred {
  readonly resolve: () => void;
  readonly reject: () => void;
}

/** A ledger whose resyncs and effects end when the test says so. An event named "slow" waits for it. */
function createLedger(policy: Partial<EventPolicy> = {}) {
  const clock = createManualClock();
  const requests: ResyncRequest[] = [];
  const resyncs: Deferred[] = [];
  const effects = new Map<unknown, Deferred>();
  const applied: unknown[] = [];
  const later = (keep: (deferred: Deferred) => void) =>
    new Promise<void>((resolve, reject) => {
      keep({
        resolve,
        reject: () => {
          reject(new Error('failed'));
        },
      });
    });
  const sink = (id: string, idempotent: boolean): EventSink => ({
    id,
    idempotent,
    apply({ data }) {
      applied.push(data.seq ?? data.type);
      return data.type === 'slow' && !idempotent ? later((deferred) => effects.set(data.seq, deferred)) : undefined;
    },
  });
  const ledger = createEventConsumer({
    scope: 's',
    clock,
    policy,
    sinks: ({ data }) => (data.type === 'odd' ? [sink('twice', true), sink('twice', true)] : [sink('state', false)]),
    onResync(request) {
      requests.push(request);
      return later((deferred) => resyncs.push(deferred));
    },
  });
  const send = (envelope: object, event = 'message', generation?: number) => {
    void ledger.acceptFrame({ event, data: JSON.stringify(envelope) }, generation);
  };
  return {
    ...ledger,
    requests,
    applied,
    effects,
    send,
    event: (seq: number, type = 'quick') => {
      send({ type, seq, data: {} });
    },
    baseline: (boot: string, seq: number) => {
      send({ type: 'server.connected', baseline: true, boot, seq });
    },
    acknowledge: (cursor: number, more = {}) => {
      const { boot, resyncGeneration: generation } = ledger.status();
      return ledger.acknowledgeResync({ generation, boot, cursor, complete: true, ...more });
    },
    endResync: async () => {
      resyncs.at(-1)?.resolve();
      await clock.settle();
    },
    settle: clock.settle,
  };
}

function createHealthyLedger(policy?: Partial<EventPolicy>) {
  const ledger = createLedger(policy);
  ledger.baseline('A', 10);
  ledger.acknowledge(10);
  return ledger;
}

it('starts where its owner vouches for the state, and can be resumed from there', async () => {
  const ledger = createLedger();
  ledger.baseline('A', 10);
  expect(ledger.requests).toMatchObject([{ reason: 'baseline', boot: 'A', requiredCursor: 10, baselineSequence: 10, generation: 1 }]);
  const refused = [{ generation: 0 }, { boot: 'B' }, { complete: false }, { cursor: 1.5 }];
  expect(refused.map((wrong) => ledger.acknowledge(10, wrong))).toEqual([false, false, false, false]);
  expect(ledger.acknowledge(9)).toBe(true);
  expect(ledger.status()).toMatchObject({ committedCursor: 9, degraded: true });
  expect(ledger.acknowledge(10)).toBe(true);
  expect(ledger.acknowledge(8)).toBe(false);
  ledger.event(9);
  ledger.event(11);
  expect(ledger.applied).toEqual([11]);
  expect(ledger.status()).toMatchObject({ committedCursor: 11, degraded: false });
  await ledger.endResync();
  expect(ledger.beginConnection()).toEqual({ boot: 'A', lastSeq: 11 });
  ledger.send({ type: 'quick', seq: 12, data: {} }, 'message', 0);
  expect(ledger.applied).toEqual([11]);
});

it('lets the cursor wait for the slowest effect, and for one that failed until a new run', async () => {
  const ledger = createHealthyLedger();
  ledger.event(11, 'slow');
  ledger.event(12);
  ledger.event(13, 'slow');
  expect(ledger.status()).toMatchObject({ committedCursor: 10, pending: 3 });
  ledger.effects.get(11)?.resolve();
  await ledger.settle();
  expect(ledger.status()).toMatchObject({ committedCursor: 12, pending: 1 });
  ledger.effects.get(13)?.reject();
  await ledger.settle();
  await ledger.endResync();
  ledger.event(13, 'slow');
  ledger.event(14);
  expect(ledger.applied).toEqual([11, 12, 13, 14]);
  expect(ledger.requests.at(-1)).toMatchObject({ reason: 'sink_failed', requiredCursor: 13, unknownSinks: ['state'] });
  expect(ledger.acknowledge(14)).toBe(false);

  ledger.baseline('B', 3);
  expect(ledger.status()).toMatchObject({ boot: 'B', committedCursor: 0, pending: 0 });
  expect(ledger.diagnostics().isolatedReceipts).toEqual([
    { key: 'A:13', boot: 'A', seq: 13, ordinal: expect.any(Number) as number, sinks: [['state', 'unknown']] },
    { key: 'A:14', boot: 'A', seq: 14, ordinal: expect.any(Number) as number, sinks: [['state', 'success']] },
  ]);
  expect(ledger.acknowledge(3)).toBe(true);
  expect(ledger.diagnostics()).toMatchObject({ degraded: true, unknownSinks: ['state'], isolatedReceipts: [{ key: 'A:13' }] });
});

it('sees by a heartbeat that the last events are missing', async () => {
  const ledger = createHealthyLedger();
  const beat = (seq: number) => {
    ledger.send({ type: 'server.heartbeat', seq }, 'ping');
  };
  ledger.event(12, 'slow');
  beat(15);
  expect(ledger.requests).toHaveLength(1);
  expect(ledger.status()).toMatchObject({ advertisedHead: 15, degraded: false, lastHeartbeat: { seq: 15 } });
  ledger.effects.get(12)?.resolve();
  await ledger.settle();
  ledger.baseline('B', 0);
  beat(4);
  expect(ledger.status()).toMatchObject({ degraded: true, advertisedHead: 4, admissionBarrierOrdinal: expect.any(Number) as number });
  ledger.event(5);
  expect(ledger.status()).toMatchObject({ committedCursor: 0, pending: 1 });
  expect(ledger.acknowledge(4)).toBe(true);
  expect(ledger.status()).toMatchObject({ committedCursor: 5, pending: 0, degraded: false });
});

it.each([
  ['a queue without a number', { type: 'queue.snapshot', data: {} }, undefined, { lastSeq: 11 }],
  ['a queue whose number is no number', { type: 'queue.snapshot', seq: null }, '12', { lastSeq: 12 }],
  ['an event numbered by its frame', { type: 'quick', seq: '9' }, '0012', { lastSeq: 12 }],
  ['an event without a number', { type: 'quick' }, '12a', undefined],
])('resumes behind %s', (_what, envelope, id, resume) => {
  const ledger = createHealthyLedger();
  ledger.event(11);
  void ledger.acceptFrame({ event: 'message', data: envelope, ...(id === undefined ? {} : { id }) });
  expect(ledger.applied).toHaveLength(2);
  expect(ledger.status().degraded).toBe(false);
  expect(ledger.beginConnection()).toEqual(resume && { boot: 'A', ...resume });
});

it('takes a line that only says it is open for no event', () => {
  const ledger = createHealthyLedger();
  ledger.event(11);
  void ledger.acceptFrame({ event: 'message', data: { type: 'server.connected', data: {} } });
  expect([ledger.applied.length, ledger.beginConnection()]).toEqual([1, { boot: 'A', lastSeq: 11 }]);
});

it('asks for one resync at a time, next for the most urgent', async () => {
  const ledger = createLedger({ maxPending: 1 });
  ledger.baseline('A', 0);
  ledger.event(1, 'slow');
  ledger.effects.get(1)?.reject();
  await ledger.settle();
  ledger.event(2);
  expect(ledger.requests).toHaveLength(1);
  expect(ledger.acknowledge(2, { generation: 1 })).toBe(false);
  ledger.send({ type: 'stream.reset' });
  ledger.event(3);
  await ledger.endResync();
  expect(ledger.requests.map(({ reason }) => reason)).toEqual(['baseline', 'stream_reset']);
  expect(ledger.requests.at(-1)?.generation).toBe(ledger.status().resyncGeneration);
  expect(ledger.beginConnection()).toBeUndefined();
});

it.each([
  ['text that is no JSON', '{', undefined],
  ['an envelope without a type', '{"data":{}}', undefined],
  ['effects that cannot be told apart', '{"type":"odd"}', undefined],
  ['a list', '[]', '11'],
  ['too long a frame', JSON.stringify({ type: 'quick', data: 'x'.repeat(200) }), '11'],
])('is healed of %s only if its place is known', async (_what, data, id) => {
  const ledger = createHealthyLedger({ maxFrameBytes: 150 });
  await ledger.endResync();
  void ledger.acceptFrame({ event: 'message', data, ...(id === undefined ? {} : { id }) });
  void ledger.acceptFrame({ event: 'ping', data: 'no JSON either' });
  expect(ledger.requests.at(-1)?.reason).toBe('invalid_frame');
  expect(ledger.acknowledge(20)).toBe(true);
  expect(ledger.status().degraded).toBe(id === undefined);
  ledger.baseline('B', 0);
  ledger.acknowledge(0);
  expect(ledger.status().degraded).toBe(false);
});

it('asks about a new run even when nothing has happened in it and a resync is under way', async () => {
  const ledger = createLedger();
  await ledger.feedChunk(Uint8Array.of(255));
  ledger.baseline('A', 0);
  await ledger.endResync();
  expect(ledger.requests.map(({ reason, boot }) => [reason, boot])).toEqual([
    ['invalid_frame', null],
    ['baseline', 'A'],
  ]);
});

it('goes on without a vouched state where the engine offers none', async () => {
  const ledger = createHealthyLedger();
  ledger.event(11, 'slow');
  ledger.send({ type: 'stream.reset' });
  await ledger.endResync();
  const start = (more = {}) => ledger.startUntrustedLiveEpoch({ generation: ledger.status().resyncGeneration, boot: 'A', ...more });
  expect([start({ boot: 'B' }), start({ generation: 0 }), start(), start()]).toEqual([false, false, true, false]);
  expect(ledger.status()).toMatchObject({
    untrustedLive: true,
    discardedThrough: 11,
    committedCursor: 0,
    pending: 0,
    connectionGeneration: 1,
  });
  ledger.event(11);
  expect(ledger.beginConnection()).toBeUndefined();
  ledger.event(12);
  expect(ledger.applied).toEqual([11, 12]);
  expect(ledger.beginConnection()).toEqual({ boot: 'A', lastSeq: 12 });
  expect(ledger.status().degraded).toBe(true);
});

it('refuses options that no ledger can work with', () => {
  const options = { scope: 's', clock: createManualClock(), onResync: () => undefined };
  const sink = { id: 'a', idempotent: true, apply: () => undefined };
  const create = (more: object) => () => createEventConsumer({ ...options, sinks: [sink], ...more });
  expect(create({ scope: '' })).toThrow('Event scope is required');
  expect(create({ sinks: [] })).toThrow('Static event sinks are required');
  expect(create({ sinks: [sink, sink] })).toThrow('Unique event sinks are required');
  expect(create({ policy: { maxPending: 0 } })).toThrow('Invalid event ledger bounds');
});
