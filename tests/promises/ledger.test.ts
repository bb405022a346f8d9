import { expect, it } from 'vitest';
import { wait } from '../../lib/clock';
import { createManualClock } from '../../lib/manual-clock';
import { createSeededRandom } from '../../lib/random';
import { createEventLog } from '../../sandbox/engine/event-log';
import { eventStream } from '../../sandbox/engine/event-stream';
import type { EventSink } from '../../src/features/control-plane/realtime/model/event-sink';
import type { ResyncReason, ResyncRequest } from '../../src/features/control-plane/realtime/model/resync';
import { RealtimeCursor } from '../../src/features/control-plane/realtime/realtime-cursor';

const SCOPE = 'one computer';
const LIMITS = { maxPending: 6, maxReceipts: 14, maxPendingBytes: 900, maxFrameBytes: 400, idempotentSinkRetries: 1 };

/** What goes wrong, and how often at most. */
const FAULTS = {
  lost: 0.05,
  repeated: 0.3,
  spoilt: 0.05,
  /** A frame without a number: if it is lost, nobody can say when the loss is made up for. */
  unnumbered: 0.1,
  cut: 0.05,
  restart: 0.02,
  slow: 1,
  failing: 0.1,
  failingForGood: 0.01,
};

/** An engine that starts anew now and then, a line that breaks, repeats and spoils, and effects that take their time or fail. */
async function play(seed: number): Promise<Iterable<ResyncReason>> {
  const random = createSeededRandom(seed);
  const clock = createManualClock();
  const chance = (rate: number) => random() < rate;
  const pause = (most: number) => wait(clock, Math.ceil(random() * most));
  const faults = { ...FAULTS };
  const setFaults = (rate: () => number) => {
    for (const name of Object.keys(FAULTS) as (keyof typeof FAULTS)[]) faults[name] = FAULTS[name] * rate();
  };
  setFaults(() => (chance(0.4) ? 0 : random()));
  const isAllNumbered = faults.unnumbered === 0;
  const expectContiguous = chance(0.5);

  let runs = 1;
  let log = createEventLog('run 1', clock.wall, 25);
  /** What the phone knows: which effects each event has had, and how much of each run it has read by other means. */
  const effects = new Map<string, Set<string>>();
  const readThrough = new Map<string, number>();
  const learn = (boot: string, seq: number) => readThrough.set(boot, Math.max(seq, readThrough.get(boot) ?? 0));
  /** Where each run stood when the phone first heard of it. */
  const before = new Map<string, number>();
  const reasons = new Set<ResyncReason>();

  // To the ledger every error is a failed effect, so the first broken promise is kept until the end.
  let broken: Error | undefined;
  const promise = (isKept: boolean, what: string) => {
    if (!isKept) broken ??= new Error(what);
  };

  const begun = new Set<string>();
  const state: EventSink = {
    id: 'state',
    idempotent: false,
    apply(_frame, identity) {
      const event = `${identity.boot}:${identity.seq}`;
      promise(!begun.has(event), `${event} has its effect once`);
      begun.add(event);
      return effect('state', event, faults.failingForGood, identity.isWanted);
    },
  };
  const facts: EventSink = {
    id: 'facts',
    idempotent: true,
    apply: (_frame, { boot, seq, isWanted }) => effect('facts', `${boot}:${seq}`, faults.failing, isWanted),
  };
  const effect = (id: string, event: string, failing: number, isWanted: () => boolean) => {
    const happen = () => {
      if (chance(failing)) throw new Error('failed');
      if (isWanted()) effects.set(event, (effects.get(event) ?? new Set()).add(id));
    };
    return chance(faults.slow) ? pause(30).then(happen) : happen();
  };

  let reading = 0;
  const createCursor = () => {
    const cursor = new RealtimeCursor({
      scope: SCOPE,
      clock,
      policy: { ...LIMITS, expectContiguous },
      sinks: ({ data }) => (data.type === 'queue.snapshot' ? [facts] : [state, facts]),
      async onResync({ reason, generation, boot, requiredCursor }: ResyncRequest) {
        reasons.add(reason);
        reading++;
        for (let attempt = 0; attempt < 4; attempt++) {
          await pause(20);
          const { head, boot: now } = log;
          await pause(10);
          const through = chance(0.2) ? Math.max(0, head - 3) : head;
          if (now !== boot || !cursor.consumer.acknowledgeResync({ generation, boot, cursor: through, complete: true })) continue;
          learn(boot, through);
          const { degraded, unknownSinks } = cursor.consumer.diagnostics();
          if (!degraded) break;
          promise(through < requiredCursor || !isAllNumbered || unknownSinks.length > 0, 'a sufficient acknowledgement heals');
        }
        reading--;
      },
    });
    return cursor;
  };
  let cursor = createCursor();

  const look = () => {
    const { boot, committedCursor, degraded, pending, pendingBytes } = cursor.consumer.status();
    promise(pending <= LIMITS.maxPending && pendingBytes <= LIMITS.maxPendingBytes, 'the ledger stays within its limits');
    for (let seq = (readThrough.get(boot ?? '') ?? 0) + 1; seq <= committedCursor; seq++) {
      const event = `${boot}:${seq}`;
      // What happened before the phone first heard of a run is still to be read; until then the ledger calls itself degraded.
      if (degraded && seq <= (before.get(boot ?? '') ?? 0)) continue;
      promise(effects.get(event)?.size === 2, `${event} is done when the cursor is at ${committedCursor}`);
    }
  };

  const mangle = (frame: string): string => {
    if (chance(faults.unnumbered)) return `${frame}data: ${chance(0.1) ? '{' : '{"type":"queue.snapshot","data":{}}'}\n\n`;
    if (!frame.startsWith('id: ')) return frame;
    // Only a reader that counts can notice a hole in the middle.
    if (expectContiguous && chance(faults.lost)) return '';
    if (chance(faults.spoilt)) return frame.replace('{', '{{');
    return chance(faults.repeated) ? frame + frame : frame;
  };

  let line = new AbortController();
  const listen = async () => {
    if (cursor.consumer.status().degraded && reading === 0) {
      cursor.close();
      cursor = createCursor();
      promise(cursor.restoreReadCheckpoint({ boot: log.boot, seq: log.head, scope: SCOPE }), 'a new ledger starts at a checkpoint');
      learn(log.boot, log.head);
    }
    const resume = cursor.begin();
    const { connectionGeneration } = cursor.consumer.status();
    const query = new URLSearchParams(resume === undefined ? {} : { boot: resume.boot, lastSeq: String(resume.lastSeq) });
    line = new AbortController();
    if (cursor.boot !== log.boot) before.set(log.boot, log.head);
    if (resume === undefined) learn(log.boot, log.head);
    for await (const frame of eventStream({ clock, log, query, signal: line.signal }).body as AsyncIterable<string>) {
      const bytes = new TextEncoder().encode(mangle(frame));
      for (let at = 0; at < bytes.length && !line.signal.aborted;) {
        const next = at + Math.ceil(random() * 200);
        void cursor.feedChunk(bytes.subarray(at, next), connectionGeneration);
        look();
        at = next;
        if (chance(faults.cut)) line.abort();
      }
    }
  };

  const end = new AbortController();
  const listening = (async () => {
    while (!end.signal.aborted) {
      await listen();
      await pause(60);
    }
  })();
  const work = async (events: number) => {
    for (let event = 0; event < events; event++) {
      if (chance(faults.restart)) {
        log.end();
        log = createEventLog(`run ${++runs}`, clock.wall, 25);
      }
      log.append({ type: 'session.activity', data: { intent: '会话'.repeat(Math.floor(random() * 20)) } }, 's1');
      await clock.advance(Math.floor(random() * 40));
      look();
    }
  };

  await work(250);
  setFaults(() => 0);
  await work(20);
  await clock.advance(1000);
  line.abort();
  await clock.advance(30_000);
  look();
  const { boot, committedCursor, degraded } = cursor.consumer.status();
  promise(boot === log.boot && committedCursor === log.head && !degraded, 'everything is right once the faults have ended');
  end.abort();
  log.end();
  await clock.advance(1000);
  await listening;
  if (broken !== undefined) throw broken;
  return reasons;
}

const seeds = Array.from({ length: Number(process.env['SEEDS'] ?? 60) }, (_, index) => index + 1);

it('neither loses nor repeats an event, whatever happens to the line, the engine and the effects', async () => {
  const reasons = new Set<ResyncReason>();
  for (const seed of seeds) {
    try {
      for (const reason of await play(seed)) reasons.add(reason);
    } catch (error) {
      throw new Error(`seed ${seed}`, { cause: error });
    }
  }
  expect([...reasons].sort()).toEqual(['baseline', 'boot_changed', 'capacity', 'gap', 'invalid_frame', 'sink_failed', 'stream_reset']);
});
