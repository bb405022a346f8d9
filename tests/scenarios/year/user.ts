// An everyday user: talks with the assistant on the phone and at the computer, begins sessions and deletes old ones, writes letters,
// sends files, and goes on for as long as one likes.
import { DAY } from '../../../lib/clock';
import { newPhone, startPhone, type WholePhone } from '../../whole-phone';
import { drawDay, people, type Day } from '../storm/day';
import { firstMessages } from '../storm/first-messages';
import { favourites } from '../storm/keeping';
import { prompts } from '../storm/prompts';
import { writing } from '../storm/writing';

/** In a year of 360 days. */
const DEEDS = { sessions: 2000, firstMessages: 200, promptsHere: 4000, promptsThere: 16_000, files: 300, letters: 300, favourites: 100 };
/** One after the other, in the same session. */
const TALK = 5;

/** `part`: how much of all that such a user does. `most`: so many sessions stay of those that were begun. */
export async function meetUser(part: number, most: number) {
  const drawn = drawDay(1, 10);
  const { random, clock, world, pick, words } = drawn;
  const [owner] = people;
  const computer = world.computer(owner.computer);
  const { sessions } = computer.engine;
  const kept = newPhone();
  let written = 0;
  for (const texts of [kept.saved, kept.texts]) {
    const set = texts.set.bind(texts);
    texts.set = (key, text) => {
      written += text.length;
      return set(key, text);
    };
  }
  let phone: WholePhone | undefined;
  const here = () => {
    if (phone === undefined) throw new Error('the app has ended');
    return phone;
  };
  const state = () => here().state();
  const start = async () => {
    phone = startPhone(world, clock, kept);
    await clock.advance(1000);
  };

  const day: Day = {
    ...drawn,
    phone: here,
    user: () => owner,
    async begin(_name, work) {
      const [{ status }] = await Promise.allSettled([work]);
      return status === 'fulfilled';
    },
  };
  const uses = {
    first: firstMessages(day),
    favourites: favourites(day),
    prompts: prompts(day),
    letters: writing({ ...day, words: () => '今天怎么样？' }),
  };

  await start();
  await here().finish(state().loginToAccount(owner.phone, 'Orvo2027'));
  await here().finish(state().connectToDevice(owner.computer));
  await clock.advance(3000);
  // What the app notes for those who support it has an end, which it would reach in some months.
  for (let count = 0; count < 200; count++) {
    here().appState.set('background');
    await clock.advance(20_000);
    here().appState.set('active');
    await clock.advance(2000);
  }
  const [lasting = ''] = sessions.all().flatMap(({ id, busy }) => (busy ? [] : [id]));
  const told = new Set(sessions.all().map(({ id }) => id));
  const begun = () => sessions.all().flatMap(({ id, busy }) => (busy || told.has(id) ? [] : [id]));

  const left: Partial<Record<keyof typeof DEEDS, number>> = {};
  const due = (deed: keyof typeof DEEDS, each = 1) => {
    const sum = (left[deed] ?? 0) + (DEEDS[deed] * part) / 360 / each;
    left[deed] = sum % 1;
    return Math.floor(sum);
  };
  /** Some tasks take many steps. */
  const prompt = () => words(random() < 0.2 ? '任务' : '链接');
  /** One that goes on all year, and the latest others. */
  const anySession = () => pick([lasting, ...begun().slice(0, 11)]);
  const rest = async (id: string) => {
    do await clock.advance(500);
    while (sessions.get(id)?.busy === true);
  };

  const onThePhone = async () => {
    here().appState.set('active');
    await clock.advance(2000);
    for (let count = due('firstMessages'); count > 0; count--) {
      await uses.first.acts['starts a session']?.();
      await clock.advance(10_000);
    }
    for (let count = due('promptsHere', TALK); count > 0; count--) {
      const id = anySession();
      await here().finish(state().setActiveSession(id));
      await here().finish(state().refreshConversation(id));
      for (let said = 0; said < TALK; said++) {
        await here().finish(state().sendPrompt(id, prompt()));
        await rest(id);
      }
    }
    for (let count = due('files'); count > 0; count--) {
      void uses.prompts.acts['sends a file']?.();
      await clock.advance(30_000);
    }
    for (let count = due('letters'); count > 0; count--) void uses.letters.acts['writes to a friend']?.();
    for (let count = due('favourites'); count > 0; count--) void uses.favourites.acts['marks an app']?.();
    await clock.advance(5000);
  };

  const atTheComputer = async () => {
    here().appState.set('background');
    await clock.advance(20_000);
    for (let count = due('sessions'); count > 0; count--) await computer.otherDevice.create(words('会话'));
    for (let count = due('promptsThere'); count > 0; count--) {
      const id = anySession();
      await computer.otherDevice.send(id, prompt());
      await rest(id);
    }
  };

  /** Half of them on the phone. */
  const tidyUp = async () => {
    for (const [at, id] of begun().slice(most).entries()) {
      if (at % 2 === 0) await computer.otherDevice.remove(id);
      else await here().finish(state().deleteSession(id));
    }
  };

  return {
    world,
    clock,
    kept,
    /** Characters, since the phone is there. */
    written: () => written,
    async liveADay() {
      await onThePhone();
      await tidyUp();
      await atTheComputer();
      await clock.advance(DAY - (clock.monotonic() % DAY));
      world.log.clear();
    },
    /** The computer's program begins anew, and knows no request of before. */
    restartComputer: () => {
      computer.engine.restart({ forgets: true });
    },
    endApp() {
      here().host.dispose();
      phone = undefined;
    },
    start,
  };
}
export type EverydayUser = Awaited<ReturnType<typeof meetUser>>;
