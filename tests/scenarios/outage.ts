/*
 * Measures how a phone finds its computer again after the computer, the cloud or the app itself
 * was away, and fails when that takes too long, asks too much or loses a prompt. Each measurement
 * moves into a household of its own, brings the phone onto one road with `lieOnTable`, causes the
 * outage and then lets `comeBack` count the time. Time passes only when the household's clock is
 * advanced, so an hour's absence needs no real hour. What was measured is printed through `say`,
 * and limits are kept by assertions. A household ends with the disposal of its phone.
 */
import { deepEqual, equal, ok } from 'node:assert/strict';
import { setMaxListeners } from 'node:events';
import { HOUR, MINUTE } from '../../lib/clock';
import { createSeededRandom } from '../../lib/random';
import type { Generation } from '../../sandbox/cloud/computers';
import { isHealthy } from '../../src/features/control-plane/connection/model/how-connected';
import { moveIn, type Household } from './prompts/household';
import type { Scenario, Stage } from './scenario';

// Many reads at a time end with one signal.
setMaxListeners(0);

/**
 * Spelt as the phone's `transportMode`, with which `lieOnTable` compares it directly.
 */
type Road = 'lan-direct' | 'webrtc' | 'tunnel';
interface Place {
  readonly age: Generation;
  readonly road: Road;
}
/**
 * Three ages by three roads, less the data channel of the old one: eight places.
 */
const places: readonly Place[] = (['modern', 'middle', 'old'] as const).flatMap((age) =>
  (['lan-direct', 'webrtc', 'tunnel'] as const)
    // Old programs open no data channel.
    .filter((road) => age !== 'old' || road !== 'webrtc')
    .map((road) => ({ age, road })),
);
/**
 * 8 and 12 make the 20 columns that `tell` gives to its first cell, so rows and heading line up.
 */
const nameOf = ({ age, road }: Place) => `${age.padEnd(8)}${road.padEnd(12)}`;

/** A phone that follows its computer by this road, with a conversation open. */
async function lieOnTable({ age, road }: Place): Promise<Household> {
  const home = await moveIn(age);
  const { world, computer, clock, state } = home;
  if (road !== 'lan-direct') world.faults.add({ door: 'lan', lose: 'request' });
  computer.direct.available = road === 'webrtc';
  // What was connected before the roads were set must end, or the phone could stay on it. It then
  // has 20 seconds to choose again, and the assertion below makes sure that it took the wanted
  // road.
  computer.direct.cut();
  world.lines.break();
  await clock.advance(20_000);
  deepEqual([state().transportMode, isHealthy(state())], [road, true]);
  return home;
}

/** Milliseconds until the phone follows its computer again; fails when that takes longer than `most`. */
async function comeBack({ clock, state }: Household, most: number): Promise<number> {
  const since = clock.monotonic();
  // Health alone is not enough: the fence must be gone too, since it tells that the phone holds
  // back or has given up.
  const isBack = () => isHealthy(state()) && state().connectionFence === 'none';
  while (!isBack()) {
    ok(clock.monotonic() - since < most, `${state().transportMode} ${state().connectionState}: not back after ${most} ms`);
    // The step is also the precision of the result: 10 ms for limits up to a minute, a whole
    // second above. A phone that is back already gives 0.
    await clock.advance(most > MINUTE ? 1000 : 10);
  }
  return clock.monotonic() - since;
}

/** What was sent while nobody was there arrives once: by itself, or when the user presses "send again". */
async function arriveOnce({ state, clock, finish, session, shown, taken, requestOf }: Household, sent: readonly string[]) {
  await clock.advance(MINUTE);
  for (const text of sent) {
    // The first minute is for the phone to send by itself; "again" is pressed only for a prompt
    // that shows as failed.
    if (shown(text)[0] === 'failed') await finish(state().retryFailedPrompt(session, requestOf(text)));
    await clock.advance(MINUTE);
    // One row on the phone and one prompt taken by the computer: this catches a lost prompt as
    // well as one that was sent twice.
    deepEqual([shown(text), taken(text)], [['there'], 1], text);
  }
}

/** Answers how long after the computer the phone is there again. */
async function endProgram(place: Place, seconds: number, isSending: boolean): Promise<number> {
  const home = await lieOnTable(place);
  const { computer, clock, world, phone } = home;
  const sent: string[] = [];
  const send = (text: string) => {
    sent.push(text);
    void home.send(text);
  };
  if (isSending) {
    // The reply is held back for 1000 ms but the power goes after 100 ms, so the phone cannot know
    // whether its prompt was taken. Sending it again must not make two of it.
    world.faults.add({ method: 'POST', path: '/prompt', times: 1, replyMs: 1000 });
    send('its answer is lost');
    await clock.advance(100);
  }
  computer.power.turn(false);
  computer.engine.restart();
  if (isSending) send('at once');
  // Half of the absence in milliseconds: 10 seconds are 5000 here and 5000 below, with a prompt in
  // between.
  await clock.advance(seconds * 500);
  if (isSending) send('half-way');
  await clock.advance(seconds * 500);
  computer.power.turn(true);
  // An absence of exactly 60 seconds still has to end within 6 seconds; only longer ones get five
  // minutes, and with them the coarser step.
  const ms = await comeBack(home, seconds > 60 ? 5 * MINUTE : 6000);
  await arriveOnce(home, sent);
  phone().host.dispose();
  return ms;
}

async function comesBack({ say, words, isShort }: Stage) {
  const lengths = words.length > 0 ? words.map(Number) : isShort === true ? [1, 60] : [0.5, 1, 3, 10, 60, 3600];
  const tell = (name: string, cells: readonly string[]) => {
    say(`${name.padEnd(20)}${cells.map((cell) => cell.padStart(16)).join('')}`);
  };
  say("The computer's program ends and begins anew. So many ms after it the phone is there again, and if prompts were sent meanwhile:");
  tell(
    'away for',
    lengths.map((seconds) => `${seconds} s`),
  );
  for (const place of places) {
    const cells: string[] = [];
    // Each cell holds two times, without and with prompts, from two separate households.
    for (const seconds of lengths) cells.push(`${await endProgram(place, seconds, false)}, ${await endProgram(place, seconds, true)}`);
    tell(nameOf(place), cells);
  }
  const random = createSeededRandom(1);
  let latest = 0;
  // Five rounds over eight places are 40 absences. None is longer than 60 seconds, so the 6 second
  // limit holds for all of them, and the fixed seed gives the same lengths in each run.
  for (let round = isShort === true ? 1 : 5; round > 0; round--)
    for (const place of places) latest = Math.max(latest, await endProgram(place, Math.ceil(random() * 60), false));
  say(`away for any part of a minute: ${latest} ms at most`);
}

/** The cloud goes on calling a computer online that has gone: the phone says once that it has given up, and no more. */
async function isPatient({ say }: Stage) {
  const home = await lieOnTable({ age: 'modern', road: 'tunnel' });
  const { clock, world, state, phone } = home;
  const heal = world.faults.add({ door: 'tunnel', answer: { status: 503 } });
  world.lines.break();
  await clock.advance(5000);
  equal(state().connectionFence, 'manual_recovery');
  // Notes every update of the store, also one that leaves both fields as they were. An empty list
  // therefore means that the store did not move at all.
  const changes: string[] = [];
  phone().host.store.subscribe(({ connectionState, notice }) => changes.push(`${connectionState} ${notice?.text}`));
  await clock.advance(2 * MINUTE);
  deepEqual(changes, []);
  heal();
  say(`the cloud has not noticed that the computer is gone: nothing moves; back ${await comeBack(home, 5 * MINUTE)} ms after it`);
  phone().host.dispose();
}

/** What the phone asks in an hour without its computer, in front and behind others. */
async function rests({ say }: Stage) {
  for (const place of places) {
    const { clock, computer, world, phone } = await lieOnTable(place);
    const { appState, host } = phone();
    const asked = async (ms: number) => {
      world.log.clear();
      await clock.advance(ms);
      return world.log.find().filter(({ path }) => !path.includes('/link/v1'));
    };
    computer.power.turn(false);
    await clock.advance(5000);
    // The elements are evaluated in order, so the second hour begins when the first is over. Both
    // share one log, which is why they cannot be counted side by side.
    const [first, later] = [await asked(HOUR), await asked(HOUR)];
    appState.set('background');
    const behind = await asked(HOUR);
    say(
      `${nameOf(place)}an hour without the computer: ${first.length} requests, each later one ${later.length}, behind other apps ${behind.length}`,
    );
    ok(first.every(({ method, path }) => method === 'GET' && path === '/api/v1/mobile/devices'));
    deepEqual([first.length <= 26, later.length <= 13, behind.length], [true, true, 0]);
    host.dispose();
  }
}

/** Back in front, the phone follows its computer at once, also when that has begun anew meanwhile. */
async function returns({ say }: Stage) {
  for (const place of places) {
    const cells: number[] = [];
    for (const hasRestarted of [false, true]) {
      const home = await lieOnTable(place);
      const { clock, computer, phone, state } = home;
      const { appState, host } = phone();
      appState.set('background');
      await clock.advance(HOUR);
      if (hasRestarted) {
        computer.power.turn(false);
        computer.engine.restart();
        computer.power.turn(true);
      }
      // Makes sure that the phone really let go while it was behind; otherwise `comeBack` could
      // find it healthy at once and measure nothing.
      equal(state().realtimeHealth, 'offline');
      appState.set('active');
      cells.push(await comeBack(home, 700));
      host.dispose();
    }
    say(`${nameOf(place)}back in front after an hour: in step after ${cells[0]} ms, with a new run of the program after ${cells[1]} ms`);
  }
}

export const scenario: Scenario = {
  about: 'ends the program of the computer for a while before a phone that nobody touches; with numbers, for so many seconds',
  // One after another, so the printed parts keep their order. Numbers given as words reach only
  // the first.
  async run(stage) {
    await comesBack(stage);
    await isPatient(stage);
    await rests(stage);
    await returns(stage);
  },
};
