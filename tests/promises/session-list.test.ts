import { expect, it } from 'vitest';
import { directoryOf } from '../../src/features/control-plane/sessions/model/state/conversation';
import { createDice } from '../dice';
import { moveIn, type Home, type LivePhone } from '../scenarios/live/home';

const seeds = Array.from({ length: Number(process.env['SEEDS'] ?? 20) }, (_, index) => index + 1);

interface Day extends Home {
  phone: LivePhone;
  readonly pick: <T>(entries: readonly T[]) => T;
  /** Everything that was deleted so far, whoever has done it. */
  readonly deleted: Set<string>;
}

const existing = ({ computer }: Home) => computer.engine.sessions.all();
const listed = ({ phone }: Pick<Day, 'phone'>) => phone.state().conversations.map(({ id }) => id);
const inHistory = async ({ phone }: Pick<Day, 'phone'>) =>
  Object.keys((await phone.answer(phone.state().loadWorkHistory()))?.sessions ?? {});
/** What the user sees of the computer's sessions, in the list or above it. */
const seen = async (day: Day) => [...new Set([...listed(day), ...(await inHistory(day))])].filter((id) => !day.deleted.has(id));

const acts: Readonly<Record<string, (day: Day) => unknown>> = {
  async 'the user loads more'(day) {
    const before = listed(day);
    await day.phone.finish(day.phone.state().loadMoreConversations(day.pick([1, 3])));
    expect(listed(day)).toEqual(expect.arrayContaining(before.filter((id) => !day.deleted.has(id))));
  },
  'the user syncs the history': ({ phone }) => phone.finish(phone.state().readWorkHistory({}, new AbortController().signal)),
  async 'the user opens a session'(day) {
    await day.phone.lookAt(day.pick(await seen(day)));
  },
  'the user leaves it': ({ phone }) => phone.open(null),
  async 'the user deletes a session'(day) {
    const id = day.pick(await seen(day));
    if ((await day.phone.finish(day.phone.state().deleteSession(id)))?.status === 'fulfilled') day.deleted.add(id);
  },
  'the user chooses a workspace': ({ phone, pick }) =>
    phone.finish(phone.state().selectWorkspaceDirectory(pick(phone.state().workspaceRecents))),
  async 'another device deletes some'(day) {
    for (let count = 0; count < 5; count++) {
      const { id } = day.pick(existing(day));
      day.deleted.add(id);
      await day.computer.otherDevice.remove(id);
    }
  },
  'another device begins some': async ({ computer }) => {
    for (let count = 0; count < 30; count++) await computer.otherDevice.create(`新的 ${count}`);
  },
  'another device renames a session': (day) => day.computer.otherDevice.rename(day.pick(existing(day)).id, '新名字'),
  'the program restarts': ({ computer }) => {
    computer.engine.restart();
  },
  'the line breaks': ({ world }) => {
    world.lines.break();
  },
  'answers are slow': ({ world }) => {
    world.faults.add({ delayMs: 700, jitterMs: 700, times: 10 });
  },
  async 'the phone rests'({ phone, clock }) {
    phone.appState.set('background');
    await clock.advance(60_000);
    phone.appState.set('active');
  },
  async 'the system ends the app'(day) {
    day.phone.host.dispose();
    day.phone = await day.pickUp(day.phone.kept);
  },
};

it('lists what exists and nothing else, keeps nothing of what was deleted, and goes on with whatever it shows', async () => {
  for (const seed of seeds) {
    const { pick } = createDice(seed);
    const home = moveIn('modern', seed, 150);
    const day: Day = { ...home, phone: await home.pickUp(), pick, deleted: new Set() };
    const { clock, world } = home;
    const played: string[] = [];
    for (let step = 0; step < 12; step++) {
      const [name, act] = pick(Object.entries(acts));
      played.push(name);
      await act(day);
      await clock.advance(pick([0, 300, 5000]));
    }
    world.faults.clear();
    await clock.advance(30_000);
    await day.phone.finish(day.phone.state().refreshConversations());
    await day.phone.finish(day.phone.state().readWorkHistory({}, new AbortController().signal));
    await clock.advance(5000);

    // Also one that the list does not reach can be opened, and it is known where it works.
    const wrong: string[] = [];
    const id = pick(await seen(day));
    await day.phone.lookAt(id);
    await clock.advance(2000);
    if (directoryOf(day.phone.state(), id) !== day.computer.engine.sessions.get(id)?.workspace) wrong.push(`${id} works nowhere`);

    while (day.phone.state().hasMoreConversations) {
      const { length } = listed(day);
      await day.phone.finish(day.phone.state().loadMoreConversations());
      if (listed(day).length <= length) break;
    }
    const titles = (rows: readonly { readonly id: string; readonly title: string }[]) => rows.map((row) => `${row.id} ${row.title}`).sort();
    const [own, theirs] = [titles(day.phone.state().conversations), titles(existing(day))];
    wrong.push(...own.filter((row) => !theirs.includes(row)).map((row) => `+ ${row}`));
    wrong.push(...theirs.filter((row) => !own.includes(row)).map((row) => `- ${row}`));
    const disk = [...day.phone.kept.texts.values()];
    for (const gone of day.deleted) {
      // A record of it, or one that bears its name. What all sessions do is noted by their ids alone.
      const text = disk.find((one) => one.includes(`:"${gone}`) || one.includes(`\\"${gone}`));
      if (text !== undefined)
        wrong.push(
          `${gone} is still in ${text.slice(text.indexOf('"domain"'), text.indexOf('"domain"') + 100)} … ${text.slice(text.indexOf(gone) - 50, text.indexOf(gone) + 60)}`,
        );
    }
    day.phone.host.dispose();
    expect({ seed, played, wrong }).toEqual({ seed, played, wrong: [] });
  }
}, 300_000);
