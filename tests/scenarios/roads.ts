/*
 * Drives a phone through changing networks on a hand-moved clock, while its computer streams text
 * without pause, and checks that the text arrives complete and in order. `moveIn` builds the
 * world, signs in, starts the writing and hands out the controls. `climbs`, `survives` and
 * `travels` use them in the same rhythm: `surround` changes what can be reached, `cut` breaks what
 * is in use, `arrive` waits for the expected road, and `end` compares the text shown with the text
 * written. A subscription set up in `moveIn` checks the text at every store change in between, so
 * `end` is not the sole proof.
 */
import { deepEqual, equal, ok } from 'node:assert/strict';
import { setMaxListeners } from 'node:events';
import { createManualClock } from '../../lib/manual-clock';
import { createSeededRandom, type Random } from '../../lib/random';
import type { Door } from '../../sandbox/wire/request-log';
import { createWorld } from '../../sandbox/world';
import { RecoveryReason } from '../../src/features/control-plane/core/recovery-reason';
import { startPhone } from '../whole-phone';
import type { Scenario, Stage } from './scenario';

// Many reads at a time end with one signal.
setMaxListeners(0);

type Place = 'home' | 'street' | 'hotel' | 'cellar';
/** Where the phone is, and the road that it finds there. */
const ROADS: Readonly<Record<Place, string>> = {
  home: 'lan-direct unknown',
  street: 'webrtc direct',
  hotel: 'webrtc relay',
  cellar: 'tunnel unknown',
};
/** By which a prompt reaches the computer from there. */
const DOORS: Readonly<Record<Place, Door>> = { home: 'lan', street: 'channel', hotel: 'channel', cellar: 'tunnel' };
const places = Object.keys(ROADS) as Place[];
const computers = [
  { id: 'pc-studio', user: '13800138001' },
  { id: 'pc-nordlicht', user: '13800138002' },
] as const;

/** Begins at home, and goes from each place to each other one once. */
function wayThroughAll(random: Random): readonly Place[] {
  // The three other places for each place, shuffled by the seeded generator. Four places give
  // twelve ordered pairs, and each pair is one trip still to be made.
  const ways = new Map(places.map((from) => [from, places.filter((to) => to !== from).sort(() => random() - 0.5)]));
  const way: Place[] = [];
  const walk = (from: Place) => {
    // `pop` takes a trip out of the list before it is walked, so none is made twice. A place
    // enters `way` after its trips have run out, and `unshift` turns that backward order into a
    // forward one. Every place has as many trips in as out, so the walk closes: thirteen entries,
    // with home first and last.
    for (let to = ways.get(from)?.pop(); to !== undefined; to = ways.get(from)?.pop()) walk(to);
    way.unshift(from);
  };
  walk('home');
  return way;
}

/** A phone that follows a session in which its computer writes 150 letters a second, each an event of its own. */
async function moveIn({ id, user }: (typeof computers)[number], random: Random) {
  const clock = createManualClock();
  const world = createWorld({ clock, random, chores: 0 });
  const { direct, terrain, engine } = world.computer(id);
  const phone = startPhone(world, clock);
  const { state, host, finish } = phone;
  await finish(state().loginToAccount(user, 'Orvo2027'));
  await finish(state().connectToDevice(id));
  // The first two sessions that are not busy. The phone follows `session`; prompts go to `other`,
  // so they do not mix with the message whose growth is measured.
  const [session = '', other = ''] = engine.sessions.all().flatMap((one) => (one.busy ? [] : [one.id]));
  await finish(state().setActiveSession(session));
  await finish(state().refreshConversation(session));

  const pen = engine.sessions.pen(session);
  pen.addMessage({ id: 'long', sessionId: session, role: 'assistant', createdAt: pen.now(), parts: [] }, true);
  let written = '';
  let isWriting = true;
  const write = () => {
    for (let more = 3; more > 0; more--) {
      // Neighbouring letters differ, so a lost, doubled or swapped one breaks the comparison with
      // `written`. The range ends at 0x4e00 + 19,999, below the surrogates: one letter is one unit
      // of `length`, and three bytes in UTF-8.
      const letter = String.fromCharCode(0x4e00 + (written.length % 20_000));
      written += letter;
      pen.stream('long', 'p_0', 'text', letter);
    }
    // Three letters every 20 ms make the 150 a second. Once `isWriting` is false, the run that is
    // already scheduled still writes its three letters and then the chain stops.
    if (isWriting) clock.schedule(write, 20);
  };
  write();
  const shown = () => {
    const row = state().activeSessionRows.at(-1);
    return row?.kind === 'assistant' ? row.text : '';
  };
  let longest = 0;
  /** What the user was told. */
  const notices = new Set<string>();
  // `shown` answers with an empty text when the last row is not the assistant's. After the first
  // letter has been seen, even a short disappearance of the row therefore fails the length check.
  host.store.subscribe(({ notice }) => {
    const text = shown();
    ok(written.startsWith(text), 'each letter stands there once');
    ok(text.length >= longest, 'nothing that stood there goes away');
    longest = text.length;
    if (notice !== null) notices.add(notice.text);
  });

  // Takes back the fault that loses requests on the local network; undefined while the phone is at
  // home.
  let leaveHome: (() => void) | undefined;
  const isThere = (place: Place) => {
    const { transportMode, rtcRoute, realtimeHealth } = state();
    return `${transportMode} ${rtcRoute}` === ROADS[place] && realtimeHealth === 'live';
  };
  return {
    ...phone,
    clock,
    world,
    terrain,
    /** What can be reached changes; what is in use goes on. */
    surround(place: Place) {
      if (place === 'home') leaveHome?.();
      // From one place away from home to another, the existing fault is kept. A second one would
      // overwrite the only handle to the first, and the local network would stay broken after the
      // return home.
      leaveHome = place === 'home' ? undefined : (leaveHome ?? world.faults.add({ door: 'lan', lose: 'request' }));
      direct.available = place !== 'cellar';
      terrain.route = place === 'hotel' ? 'relay' : 'direct';
    },
    /** Every line ends without a word. */
    cut() {
      direct.cut();
      world.lines.break();
    },
    /** Milliseconds until the phone follows its computer on the road of the place. */
    async arrive(place: Place): Promise<number> {
      const since = clock.monotonic();
      // The clock moves in steps of 50 ms, so the time returned is rounded up to that grid, and is
      // 0 if the phone is already there. After 30 seconds the loop gives up, and the check below
      // names the state it was left in.
      while (!isThere(place) && clock.monotonic() < since + 30_000) await clock.advance(50);
      ok(isThere(place), `${place}: ${state().transportMode} ${state().rtcRoute} ${state().realtimeHealth}`);
      return clock.monotonic() - since;
    },
    /** Sends a prompt to another session, and answers by which ways it came to the computer. */
    async send(text: string): Promise<readonly Door[]> {
      await finish(state().sendPrompt(other, text));
      // The first 40 characters are enough to find a prompt, even one of 700,000. Entries of the
      // door `server` are left out, as that is not a road. A prompt that came twice would give two
      // doors and fail the callers' comparison with a list of one.
      return world.log
        .find({ computer: id, method: 'POST', body: text.slice(0, 40) })
        .flatMap(({ door }) => (door === 'server' ? [] : [door]));
    },
    /** `mends`: how often what was missed had to be read anew. */
    async end(mends = 0): Promise<number> {
      // Writing has to stop before the comparison, or `written` would keep running ahead of the
      // screen. The three seconds let the last letters arrive.
      isWriting = false;
      await clock.advance(3000);
      equal(shown(), written);
      deepEqual([...notices], []);
      const mended = phone.deps.transportLog.getTransportEvents().filter(({ detail }) => detail.includes('实时状态补领'));
      equal(mended.length, mends);
      host.dispose();
      return written.length;
    },
  };
}

async function travels({ say }: Stage, seed: number) {
  // World, route and pauses draw from one generator. A seed repeats its journey exactly, and one
  // more draw anywhere changes everything after it.
  const random = createSeededRandom(seed);
  const computer = computers[seed % 2] ?? computers[0];
  const { clock, networkInfo, surround, cut, arrive, send, end } = await moveIn(computer, random);
  const steps: string[] = [];
  for (const [step, place] of wayThroughAll(random).entries()) {
    // The new surroundings are in place before the lines break, so the phone cannot reconnect by
    // the road it has just left. It then has no network for 0 to 499 ms.
    surround(place);
    networkInfo.set({ type: 'none', connected: false });
    cut();
    await clock.advance(Math.floor(random() * 500));
    networkInfo.set({ type: place === 'street' ? 'cellular' : 'wifi', connected: true });
    steps.push(`${place} ${await arrive(place)} ms`);
    // The step number keeps the prompts apart, since the way comes to each place more than once.
    deepEqual(await send(`${step}: hello from the ${place}`), [DOORS[place]]);
    // About half of the stays have a second break with the network still on; the phone then has 2
    // to 5 seconds before the next move.
    if (random() < 0.5) cut();
    await clock.advance(2000 + Math.floor(random() * 3000));
  }
  say(`seed ${seed}, ${computer.id}: ${steps.join(', ')}`);
  say(`  ${await end()} events, each applied once; each prompt came once, by the road of its place`);
}

async function climbs({ say }: Stage) {
  const { clock, state, host, services, surround, cut, arrive, end } = await moveIn(computers[0], createSeededRandom(1));
  surround('cellar');
  cut();
  await arrive('cellar');
  await clock.advance(5000);
  // Collected from here on, after the phone has settled in the cellar. The break that brought it
  // there would otherwise add states that the check at the end does not allow.
  const seen = new Set<string>();
  let longestPause = 0;
  let grewAt = clock.monotonic();
  host.store.subscribe(({ connectionState, realtimeHealth, activeSessionRows }, before) => {
    seen.add(`${connectionState} ${realtimeHealth}`);
    // Rows that are the same object have not changed, so other updates of the store do not cut a
    // pause short.
    if (activeSessionRows === before.activeSessionRows) return;
    longestPause = Math.max(longestPause, clock.monotonic() - grewAt);
    grewAt = clock.monotonic();
  });
  // Nothing is cut on the way up: the tunnel keeps carrying the text while the better road is
  // built. The request is not awaited, because it is `arrive` that moves the clock.
  surround('hotel');
  void services().recovery.request(RecoveryReason.PeriodicProbe);
  const toRelay = await arrive('hotel');
  await clock.advance(2000);
  surround('street');
  void services().recovery.request(RecoveryReason.PeerUpgrade);
  const toDirect = await arrive('street');
  await clock.advance(2000);
  equal(state().transportMode, 'webrtc');
  say(
    `from the tunnel to a relay in ${toRelay} ms, to a direct line in ${toDirect} ms; the text stood still for ${longestPause} ms at most`,
  );
  // One single combination in the whole climb means that the change of road never showed as a loss
  // of connection.
  deepEqual([...seen], ['connected live']);
  say(`  ${await end()} events, each applied once`);
}

async function survives({ say }: Stage) {
  const { clock, world, terrain, state, surround, cut, arrive, send, end } = await moveIn(computers[0], createSeededRandom(1));
  surround('street');
  // 97 is no multiple of three, the bytes of one letter in UTF-8, so the cuts wander through the
  // characters. The fault is added before the break, so that the stream opened afterwards already
  // has it.
  world.faults.add({ door: 'channel', path: '/agent/events', pieceBytes: 97 });
  cut();
  await arrive('street');
  await clock.advance(3000);
  say('the text comes in pieces that are cut anywhere, also inside its characters');

  // 700,000 letters of three bytes each are 2.1 MB. Only this prompt takes the tunnel; the mode
  // checked next is still `webrtc`.
  deepEqual(await send(`too long ${'长'.repeat(700_000)}`), ['tunnel']);
  equal(state().transportMode, 'webrtc');
  say('a prompt of 2.1 MB is too large for the channel, and goes through the cloud');

  // There is no `cut` here: the phone gets no sign that the channel is gone and has to conclude it
  // from silence. That silence is measured in whole seconds.
  terrain.isDead = true;
  surround('cellar');
  const since = clock.monotonic();
  while (state().transportMode === 'webrtc') await clock.advance(1000);
  const silence = clock.monotonic() - since;
  ok(silence <= 75_000);
  await arrive('cellar');
  say(`a channel that has died without a word is given up after ${silence / 1000} s`);
  // The computer's log does not reach back that far.
  say(`  ${await end(1)} events, and what was missed is there, too`);
}

export const scenario: Scenario = {
  about: 'carries the phone through every order of places while its computer writes; with a number, so many seeds',
  async run(stage) {
    await climbs(stage);
    await survives(stage);
    // Without a word, seeds 1 and 2 run, one for each computer. A word that is not a number
    // becomes NaN, and no journey is made.
    for (let seed = 1; seed <= Number(stage.words[0] ?? 2); seed++) await travels(stage, seed);
  },
};
