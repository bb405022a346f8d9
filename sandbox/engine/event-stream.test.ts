/*
 * Runs the app's own RealtimeCursor against a simulated computer, to check that it keeps its place
 * in the event stream. A manual clock drives the world, while each connection reads a burst of
 * events and is then hung up. Cursor, sequence numbers and resync reasons outlive the single
 * connection, so the next one resumes where the last stopped. The table connects three times:
 * undisturbed, after a disturbance, and with faults cleared.
 */
import { expect, it } from 'vitest';
import { createManualClock } from '../../lib/manual-clock';
import { createSeededRandom } from '../../lib/random';
import type { ResyncReason } from '../../src/features/control-plane/realtime/model/resync';
import { RealtimeCursor } from '../../src/features/control-plane/realtime/realtime-cursor';
import { troubles } from '../wire/troubles';
import { createWorld, type World } from '../world';

/** The app's own reader of the stream, for a computer where an answer grows. */
async function listener() {
  const clock = createManualClock();
  const world = createWorld({ clock, random: createSeededRandom(8), chores: 0 });
  const { engine, ownerId } = world.computer('pc-studio');
  const [session] = engine.sessions.all();
  const reasons: ResyncReason[] = [];
  const heard: number[] = [];
  const cursor = new RealtimeCursor({
    scope: 'pc-studio',
    clock,
    sinks: () => [{ id: 'state', idempotent: false, apply: (_frame, { seq = 0 }) => void heard.push(seq) }],
    onResync({ reason, generation, boot, requiredCursor }) {
      reasons.push(reason);
      // Reports the resync as complete at the cursor asked for, without loading any state, so
      // reading can go on from there.
      cursor.consumer.acknowledgeResync({ generation, boot, cursor: requiredCursor, complete: true });
    },
  });
  /** Reads until the line ends or a minute has passed; answers why it ended, if it did. */
  const connect = async (events = 6): Promise<string> => {
    const token = world.account.tokens.issue(ownerId, 'phone').access_token;
    const resume = cursor.begin();
    // Must be read after begin(), so that the chunks carry the generation of this connection.
    const generation = cursor.consumer.status().connectionGeneration;
    const from = resume === undefined ? '' : `&lastSeq=${resume.lastSeq}&boot=${resume.boot}`;
    const hangUp = new AbortController();
    const read = async () => {
      const { status, pieces } = await world.http.request({
        method: 'GET',
        url: `${world.settings.serverBaseUrl}/api/v1/mobile/devices/pc-studio/agent/events?profile=mobile-sync-v1${from}&activeSessionId=${session?.id}`,
        headers: { authorization: `Bearer ${token}` },
        signal: hangUp.signal,
      });
      if (status !== 200) return String(status);
      for await (const piece of pieces()) await cursor.feedChunk(piece, generation);
      return 'ended';
    };
    let end = 'open';
    const reading = read().then(
      (how) => (end = how),
      (error: unknown) => (end = error instanceof TypeError ? 'line lost' : 'hung up'),
    );
    // Gives the request time to open the stream before the burst.
    await clock.advance(10);
    engine.murmur(events);
    await clock.advance(60_000);
    // Taken before the abort, which would turn a line still open into 'hung up'.
    const how = end;
    hangUp.abort(new Error('hung up'));
    await reading;
    return how;
  };
  return { world, engine, cursor, reasons, heard, connect };
}

it('starts over when the app has not heard in time what the computer no longer keeps', async () => {
  const { reasons, connect } = await listener();
  // murmur appends in one synchronous run, so the reader gets no turn in between; 6000 exceeds the
  // 5000 events the log keeps.
  expect(await connect(6000)).toBe('open');
  expect(reasons).toContain('stream_reset');
});

type Act = (world: World) => void;
const addFault =
  (rule: Parameters<World['faults']['add']>[0]): Act =>
  ({ faults }) =>
    void faults.add(rule);

// Columns: name, disturbance, how the second connection ends, and the distinct resync reasons from
// the second and third together.
it.each<[string, Act, string, readonly ResyncReason[]]>([
  ['nothing', () => undefined, 'open', []],
  ['a cut after five events', addFault(troubles.cutEvents(5)), 'line lost', []],
  ['silence', addFault(troubles.muteEvents(3)), 'open', []],
  ['a refused sign-in', addFault(troubles.refuseEvents()), '401', []],
  ['the last event missing', addFault(troubles.dropEvent('"streaming":false')), 'open', ['gap']],
  ['every event twice', addFault(troubles.repeatEvent('session.view')), 'open', []],
  [
    'a restarted program',
    ({ computer }) => {
      computer('pc-studio').engine.restart();
    },
    'open',
    ['boot_changed'],
  ],
  [
    '2,000 events in between',
    ({ computer }) => {
      computer('pc-studio').engine.murmur(2000);
    },
    'open',
    [],
  ],
  [
    'more events than the computer keeps',
    ({ computer }) => {
      computer('pc-studio').engine.murmur(6000);
    },
    'open',
    ['stream_reset'],
  ],
])('after %s the app knows where it is', async (_name, act, how, expected) => {
  const { world, engine, cursor, reasons, heard, connect } = await listener();
  expect(await connect()).toBe('open');
  // Emptied in place, because onResync pushes into this same array; heard keeps its numbers from
  // the first connection.
  reasons.length = 0;
  act(world);
  expect(await connect()).toBe(how);
  world.faults.clear();
  expect(await connect()).toBe('open');
  expect([...new Set(reasons)]).toEqual(expected);
  // No number may arrive twice, even across connections: 1, 2, 2 would give a set of 2 against a
  // length of 3. A restart is exempt, since its new log counts from 1 again.
  expect(new Set(heard).size === heard.length || reasons.includes('boot_changed')).toBe(true);
  expect(cursor.seq).toBe(engine.sessions.all()[0]?.head);
});
