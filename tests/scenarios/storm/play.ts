// A day on which everything is used and everything fails, drawn from one number; then all trouble ends, and each promise is checked.
import type { RuntimeData } from '../../../src/features/control-plane/core/state';
import { newPhone, startPhone } from '../../whole-phone';
import { drawDay, openSession, people, type Day, type Person, type Use } from './day';
import { firstMessages } from './first-messages';
import { appData, favourites, uploads } from './keeping';
import { prompts } from './prompts';
import { sharing } from './sharing';
import { createWeakStorage, onTheWay } from './troubles';
import { writing } from './writing';

const STEPS = 50;

const allUses: Readonly<Record<string, (day: Day) => Use>> = {
  prompts,
  writing,
  sharing,
  'first messages': firstMessages,
  favourites,
  'app data': appData,
  uploads,
};
const names = Object.keys(allUses);
/** Here each computer has its own, so that whoever uses them stays with one. */
const ofOneComputer = ['favourites', 'uploads'];

/** Answers every promise that was broken. `only`: what the user does on that day. Default: all of it, most of it, or one thing all day long. */
export async function playStorm(
  seed: number,
  say: (line: string) => void = () => undefined,
  only: readonly string[] = [],
): Promise<readonly string[]> {
  const drawn = drawDay(seed, 2);
  const { clock, world, pick, upTo } = drawn;
  const storage = createWeakStorage({ pick, upTo, clock });
  const kept = newPhone();
  const broken = new Set<string>();
  /** What the present run of the app has not finished. */
  let open = new Set<string>();

  /** Two computers may have sessions of one id. */
  const hostsOf = (session: string) =>
    world.computers.flatMap(({ engine, id }) => (engine.sessions.get(session) === undefined ? [] : [id]));
  const watch = ({ selectedDeviceId, conversations }: RuntimeData, before: RuntimeData) => {
    if (conversations === before.conversations && selectedDeviceId === before.selectedDeviceId) return;
    for (const { id } of conversations) {
      const hosts = hostsOf(id);
      if (hosts.length > 0 && !hosts.includes(selectedDeviceId ?? '')) broken.add(`${selectedDeviceId} shows a session of ${hosts.join()}`);
    }
  };
  const start = async () => {
    const process = storage.process();
    open = new Set();
    const phone = startPhone(world, clock, kept, process);
    phone.host.store.subscribe(watch);
    await clock.advance(100);
    return { phone, process };
  };
  let { phone, process } = await start();
  const restart = async () => {
    phone.host.dispose();
    ({ phone, process } = await start());
  };

  const state = () => phone.state();
  const day: Day = {
    ...drawn,
    phone: () => phone,
    user: () => people.find(({ id }) => id === state().accountUser?.id),
    async begin(name, work) {
      const own = open;
      own.add(name);
      const [{ status }] = await Promise.allSettled([work]);
      own.delete(name);
      return status === 'fulfilled';
    },
  };
  const signIn = async ({ phone: number, computer }: Person) => {
    await phone.finish(state().loginToAccount(number, 'Orvo2027'));
    if (state().selectedDeviceId === null) await phone.finish(state().connectToDevice(computer));
  };

  const [owner] = people;
  const today = only.length > 0 ? only : pick([names, names.filter((name) => !ofOneComputer.includes(name)), [pick(names)]]);
  say(today.join(', '));
  const uses = today.flatMap((name) => allUses[name]?.(day) ?? []);
  const acts: readonly (readonly [string, () => unknown])[] = [
    // As often as all that goes wrong.
    ...[...uses, ...uses].flatMap((use) => Object.entries(use.acts)),
    ...Object.entries({ ...storage.acts, ...onTheWay(day) }),
    ['the system ends the app', restart],
    ['somebody signs in', () => signIn(pick(people))],
    [
      'the user chooses another computer',
      () => {
        if (day.user() === owner && !today.some((name) => ofOneComputer.includes(name)))
          void day.begin('chooses', state().connectToDevice(pick([owner.computer, 'pc-attic'])));
      },
    ],
    ['the user signs out', () => phone.finish(state().logoutAccount())],
    [
      'the user opens a session',
      () => {
        // Mostly one of the last.
        if (state().conversations.length > 0) openSession(day, pick(state().conversations.slice(0, pick([2, 2, 100]))).id);
      },
    ],
  ];
  await signIn(owner);
  for (let step = 0; step < STEPS; step++) {
    const [name, act] = pick(acts);
    say(`${(clock.monotonic() / 1000).toFixed(1).padStart(7)} s  ${name}`);
    await act();
    await clock.advance(upTo(pick([100, 1000, 10_000])));
    if (process.ended) await restart();
  }

  world.faults.clear();
  storage.heal();
  phone.networkInfo.set({ type: 'wifi', connected: true });
  for (const { computer } of people) world.computer(computer).replaceProgram('modern');
  await clock.advance(120_000);
  for (const name of open) broken.add(`${name}: never ends`);
  // As a user does who finds the app signed out, without saved data or with a notice.
  if (!state().hydrated) await phone.finish(state().hydrate(true));
  await signIn(owner);
  await phone.finish(state().connectToDevice(owner.computer));
  await phone.finish(state().connect());
  await clock.advance(60_000);
  for (const { check } of uses) {
    const checked = await phone.finish(check());
    for (const line of checked?.status === 'fulfilled' ? checked.value : [String(checked?.reason)]) broken.add(line);
  }
  phone.host.dispose();
  return [...broken];
}
