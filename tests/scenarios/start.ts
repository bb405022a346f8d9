/*
 * Starts the app on storage that hangs, fails or holds damaged data, and checks when it reads,
 * what it tells the user and what it takes to go on. `openWithStorage` builds a host with a
 * replaced config read and notes the time of every read and message. The first story changes the
 * behaviour of that read while the host runs. The second starts three phones one after the other
 * on the same kept data, and the third lets a login interrupt a read that never ends. Time moves
 * by a manual clock, so the moments are compared exactly.
 */
import { deepEqual, equal } from 'node:assert/strict';
import { createManualClock } from '../../lib/manual-clock';
import { createSeededRandom } from '../../lib/random';
import { createWorld } from '../../sandbox/world';
import { createDefaultRuntimeHost } from '../../src/features/control-plane/runtime/host';
import { createMemoryRuntime, type Surroundings } from '../memory-runtime';
import { newPhone, startPhone } from '../whole-phone';
import type { Scenario, Stage } from './scenario';

/**
 * A read that neither succeeds nor fails: only a time limit or an interruption gets past it.
 */
const never = new Promise<never>(() => undefined);

/** A phone whose storage answers as the story wants, and what the app tells its user, with the time. */
function openWithStorage(read: () => Promise<null>, surroundings: Surroundings = {}) {
  const { deps, clock } = createMemoryRuntime(undefined, {}, surroundings);
  const reads: number[] = [];
  const loadRuntimeConfig = () => {
    reads.push(clock.monotonic());
    return read();
  };
  const host = createDefaultRuntimeHost({ ...deps, storage: { ...deps.storage, loadRuntimeConfig } });
  const told: string[] = [];
  host.store.subscribe(({ hydrationError, hydrated }, before) => {
    // Compared with the state before, so a message is noted once and not again at each unrelated
    // change.
    if (hydrationError !== before.hydrationError && hydrationError !== null) told.push(`${clock.monotonic()} ms: ${hydrationError}`);
    if (hydrated && !before.hydrated) told.push(`${clock.monotonic()} ms: ready`);
  });
  host.start();
  const { hydrate } = host.store.getState();
  // `told` empties its list as it answers, so each call gives what was said since the last one.
  return { host, clock, hydrate, reads, told: () => told.splice(0), state: host.store.getState };
}

async function triesFourTimes({ say }: Stage) {
  // Looked at on each read, so the stories can change the storage under a running host.
  let answers: 'late' | 'failing' | 'well' = 'late';
  const { host, clock, hydrate, reads, told } = openWithStorage(() => {
    if (answers === 'late') return never;
    return answers === 'well' ? Promise.resolve(null) : Promise.reject(new Error('busy'));
  });
  void hydrate();
  await clock.advance(60_000);
  // Each attempt has five seconds, and the pause before it is part of them.
  deepEqual(reads.splice(0), [0, 5200, 10_400, 15_800]);
  const late = told();
  deepEqual(late.at(-1), '20000 ms: 本地数据读取重试已结束，请重新读取。');
  say(['storage does not answer:', ...late].join('\n  '));

  answers = 'failing';
  // Without `true`, a call after the last attempt starts no new read, even though storage now
  // behaves differently.
  await hydrate();
  await clock.advance(60_000);
  equal(reads.length, 0);
  say('the app asks again by itself: nothing is tried any more');
  void hydrate(true);
  await clock.advance(10_000);
  // Two minutes have passed by then. Storage fails at once, so just the pauses are left: 200, then
  // 400 more, then 800 more.
  deepEqual(
    reads.splice(0).map((at) => at - 120_000),
    [0, 200, 600, 1400],
  );
  say(['the user asks, and storage fails at once:', ...told()].join('\n  '));

  answers = 'well';
  await hydrate(true);
  say(['the user asks again:', ...told()].join('\n  '));
  host.dispose();
  // What support may want to know is still being written.
  await clock.advance(1000);
  equal(clock.pending(), 0);
}

/**
 * `kept` is what a phone leaves behind when its host is disposed. Passing it to `startPhone` again
 * makes the next start one of the same phone.
 */
const moveIn = () => {
  const clock = createManualClock();
  return { clock, world: createWorld({ clock, random: createSeededRandom(1), chores: 0 }), kept: newPhone() };
};
async function repairsChoice({ say }: Stage) {
  const { clock, world, kept } = moveIn();
  const first = startPhone(world, clock, kept);
  await first.finish(first.state().loginToAccount('13800138001', 'Orvo2027'));
  await first.finish(first.state().connectToDevice('pc-studio'));
  first.host.dispose();
  // Changes the first mention of the id in each text that holds it. The keys stay the same, so the
  // map can be written to while it is walked.
  for (const [key, text] of kept.texts) if (text.includes('"pc-studio"')) kept.texts.set(key, text.replace('pc-studio', 'pc-stud10'));

  const phone = startPhone(world, clock, kept);
  await clock.advance(10_000);
  const { hydrated, hydrationError, hydrate } = phone.state();
  deepEqual([hydrated, hydrationError], [false, '本地数据读取重试已结束，请重新读取。']);
  void hydrate(true);
  await clock.advance(10_000);
  const { deviceSelectionState, deviceSelectionMessage, availableDevices } = phone.state();
  // The damaged choice no longer blocks the start: the app is ready, and the error has moved to
  // the selection, next to a list of three computers.
  deepEqual([phone.state().hydrated, deviceSelectionState, availableDevices.length], [true, 'error', 3]);
  say(`the saved choice is damaged: when the user asks again, the computers are there to choose from ("${deviceSelectionMessage}")`);
  await phone.finish(phone.state().connectToDevice('pc-attic'));
  phone.host.dispose();

  const later = startPhone(world, clock, kept);
  await clock.advance(10);
  deepEqual([later.state().hydrated, later.state().selectedDeviceId], [true, 'pc-attic']);
  say('the new choice takes its place, and the next start finds it');
  later.host.dispose();
}

async function givesWayToLogin({ say }: Stage) {
  const { clock, world } = moveIn();
  let reads = 0;
  // The first read hangs and later ones answer, so becoming ready proves that reading began anew.
  const read = () => (++reads === 1 ? never : Promise.resolve(null));
  const { host, hydrate, state, told } = openWithStorage(read, { clock, http: world.http, settings: world.settings });
  const attempt = hydrate();
  // Well inside the five seconds of the first attempt, so it is the login that ends it and not the
  // time limit.
  await clock.advance(1000);
  void state().loginToAccount('13800138001', 'Orvo2027');
  // Resolves without any movement of the clock, although the read behind it never does.
  await attempt;
  await clock.advance(60_000);
  // One single message, at the moment of the login: the interrupted attempt left no error, and the
  // minute afterwards added nothing.
  deepEqual([state().accountUser?.name, told()], ['林晓禾', ['1000 ms: ready']]);
  say('a login while saved data is still being read: the reading ends without a word and begins anew, and the login stands');
  host.dispose();
}

export const scenario: Scenario = {
  about: 'starts the app while storage is slow, failing or damaged: four tries, then the user decides',
  async run(stage) {
    await triesFourTimes(stage);
    await repairsChoice(stage);
    await givesWayToLogin(stage);
  },
};
