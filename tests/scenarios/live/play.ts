// A day in the life of a phone, drawn from one number: what happens on the computer, to the line and in the user's hand.
import { generations } from '../../../sandbox/cloud/computers';
import { troubles } from '../../../sandbox/wire/troubles';
import { createDice } from '../../dice';
import { moveIn, type Home, type LivePhone } from './home';
import { apart, differences } from './picture';

/**
 * The acts share this one object and change it: `open` whenever another session comes on screen,
 * `phone` when the app is ended and picked up again. An act that holds on to an earlier `phone`
 * would talk to a disposed one, so read `day.phone` afresh after anything that may replace it.
 */
interface Day extends Home {
  phone: LivePhone;
  /** The session on screen. */
  open: string | null;
  /**
   * Draws from the dice of the seed. The order of draws is part of the day: one draw more or less
   * shifts all that follow, and the same seed then plays another day.
   */
  readonly pick: <T>(entries: readonly T[]) => T;
  /** A whole number. */
  readonly upTo: (most: number) => number;
}

/**
 * Asks the engine anew at each call, because acts create and delete sessions in between.
 */
const sessionsOf = ({ computer }: Home) => computer.engine.sessions.all();
/** One that a user would touch: the open one as often as any other. */
const anySession = (day: Day) => {
  const all = sessionsOf(day);
  const open = all.find(({ id }) => id === day.open);
  // When no session is open, or the open one has been deleted, the `&&` stops early: no coin is
  // thrown and the choice is among all.
  return open !== undefined && day.upTo(1) === 0 ? open : day.pick(all);
};
/**
 * Keeps `day.open` and the phone in step; null stands for no session on screen. The checks at the
 * end compare the session named here, so an act that opens one in another way has to set
 * `day.open` itself.
 */
const reopen = async (day: Day, id: string | null) => {
  day.open = id;
  await day.phone.open(id);
};

/**
 * The words matter, since the computer's reply can depend on them: 陈列室, for one, is what the
 * gallery test sends to get every kind of row.
 */
const PROMPTS = ['你好', '详细说说', '分头去查，一起做', 'fix it', '删除旧文件', '问我', '失败 quota', '陈列室'];

/**
 * May answer a promise or nothing; `playDay` awaits either. What an act starts with `void` goes on
 * during later acts, which is how requests come to overlap.
 */
type Act = (day: Day) => unknown;

/** What happens by itself, to the computer and on other devices. */
const onComputer: Readonly<Record<string, Act>> = {
  'another device sends a prompt': (day) => day.computer.otherDevice.send(anySession(day).id, day.pick(PROMPTS)),
  'another device renames a session': (day) => day.computer.otherDevice.rename(anySession(day).id, `名字 ${day.upTo(1000)}`),
  'another device deletes a session': async (day) => {
    // Deletes from five sessions up, so that `anySession` still has some to draw from.
    if (sessionsOf(day).length > 4) await day.computer.otherDevice.remove(anySession(day).id);
  },
  'another device talks for long': async (day) => {
    const { id: sessionId, busy } = anySession(day);
    const pen = day.computer.engine.sessions.pen(sessionId);
    // Nobody talks on while a question waits.
    for (let count = busy ? 0 : day.upTo(120); count > 0; count--) {
      const id = `talk-${day.upTo(1e9)}`;
      // Written into the session with the engine's pen, not sent as a prompt. The drawn id is also
      // the text, so a missing or doubled message can be told from its neighbours.
      pen.addMessage({ id, sessionId, role: 'user', createdAt: pen.now(), parts: [{ id: 'p', kind: 'text', text: id }] });
      // One millisecond for each message: 120 of them come within 120 ms, a burst that the phone
      // has to keep up with.
      await day.clock.advance(1);
    }
  },
  'prompts that wait at the computer change places': async (day) => {
    const { id } = anySession(day);
    for (const text of ['一起查一下', '先做这个', '然后那个']) await day.computer.otherDevice.send(id, text);
    await day.clock.advance(day.upTo(500));
    const pen = day.computer.engine.sessions.pen(id);
    // The queue is read only now, after the wait, as some prompts may have left it. It is copied
    // first because `reverse` works in place and would change the session's own list behind the
    // pen's back.
    pen.change({ queue: [...pen.read().queue].reverse() });
  },
  'another device begins a session': (day) => day.computer.otherDevice.create('新的会话'),
  'another device answers': async ({ computer }) => {
    for (const { requestId } of computer.engine.interactions.permissions()) await computer.otherDevice.decide(String(requestId), 'allow');
  },
  'the computer restarts its program': ({ computer }) => {
    computer.engine.restart();
  },
  'another program takes its place': ({ computer, pick }) => {
    // The draw may give the same generation again. Because the program can change during the day,
    // the checks at the end ask `day.computer.generation` and not the generation drawn at the
    // start.
    computer.replaceProgram(pick(generations));
  },
};

/**
 * Acts that add a fault leave it behind. One with `times` wears off after so many uses, the others
 * stay until `playDay` clears them, so the troubles of several acts can pile up.
 */
const onLine: Readonly<Record<string, Act>> = {
  'every line breaks': ({ world }) => {
    world.lines.break();
  },
  'the line breaks after some events': ({ world, upTo }) => {
    world.faults.add(troubles.cutEvents(upTo(20)));
    // The fault comes first and the break second, so that the line which the phone opens next
    // already meets the fault.
    world.lines.break();
  },
  'the line falls silent': ({ world, upTo }) => {
    // `times` stands after the spread, so it wins over whatever the trouble itself brings along.
    world.faults.add({ ...troubles.muteEvents(upTo(20)), times: 1 });
    world.lines.break();
  },
  'what the line tells comes late': ({ world, upTo }) => {
    world.faults.add({ ...troubles.lateEvents(upTo(2000)), times: 3 });
    world.lines.break();
  },
  'events come twice': ({ world, upTo }) => {
    world.faults.add({ ...troubles.repeatEvent(2 + upTo(20)), times: 1 });
    world.lines.break();
  },
  'a cut is forgotten': ({ world, pick }) => {
    world.faults.add(troubles.staleCut(pick([1, 2, 3])));
  },
  'answers are slow': ({ world, upTo }) => {
    world.faults.add({ delayMs: upTo(1500), jitterMs: 500, times: 10 });
  },
  'some requests are lost': ({ world }) => {
    world.faults.add({ lose: 'request', chance: 0.3, times: 5 });
  },
  'the token expires': ({ world }) => {
    world.account.tokens.expireAccess();
  },
  'tickets are forgotten': ({ computer }) => {
    computer.engine.revokeTickets();
  },
  'the data channel breaks': ({ computer }) => {
    computer.direct.cut();
  },
  'the phone changes its network': ({ phone, pick }) => {
    phone.networkInfo.set({ type: pick(['wifi', 'cellular']), connected: true });
  },
  'there is no network for a while': async ({ phone, clock, upTo }) => {
    phone.networkInfo.set({ type: 'none', connected: false });
    // The acts that follow wait for this one, so nothing else is begun while the network is gone.
    // It comes back as wifi, whatever it was before.
    await clock.advance(upTo(20_000));
    phone.networkInfo.set({ type: 'wifi', connected: true });
  },
};

const inHand: Readonly<Record<string, Act>> = {
  'the user opens a session': (day) => reopen(day, day.pick(sessionsOf(day)).id),
  'the user looks at a session from the history': async (day) => {
    day.open = day.pick(sessionsOf(day)).id;
    await day.phone.lookAt(day.open);
  },
  'the user goes through some sessions': async (day) => {
    const { setActiveSession, refreshConversation } = day.phone.state();
    for (let count = day.upTo(3); count > 0; count--) {
      const { id } = day.pick(sessionsOf(day));
      // Neither call is awaited: answers for a session already left may arrive when the next one
      // is on screen. The session looked at last is the one that has to remain.
      void setActiveSession(id);
      void refreshConversation(id);
      await day.clock.advance(day.upTo(300));
    }
    day.open = day.pick(sessionsOf(day)).id;
    await day.phone.lookAt(day.open);
  },
  'two devices rename a session': async (day) => {
    const { id } = anySession(day);
    day.phone
      .state()
      .renameSession(id, `手机 ${day.upTo(1000)}`)
      .catch(() => undefined);
    // The phone's request is still under way when the other device renames the same session, so
    // either name may win. The end of the day accepts whichever the computer has, as long as the
    // phone lists the same.
    await day.clock.advance(day.upTo(400));
    await day.computer.otherDevice.rename(id, `电脑 ${day.upTo(1000)}`);
  },
  'the user deletes a session': async (day) => {
    // `day.open` may now name a session that is gone; `playDay` sees to that before it compares.
    if (sessionsOf(day).length > 4) await day.phone.finish(day.phone.state().deleteSession(anySession(day).id));
  },
  'the user tries another computer for a moment': async (day) => {
    const { phone, computer, clock, world, upTo } = day;
    const other = world.computers.find(({ id, ownerId, power }) => ownerId === computer.ownerId && id !== computer.id && power.on);
    // Goes there, back and there again, at most half a second apart and without waiting for a
    // connection to stand. Attempts that fail on the way are ignored; the one below, back to the
    // own computer, is waited for. Without another computer that is on, the list is empty and that
    // one remains.
    for (const { id } of other === undefined ? [] : [other, computer, other]) {
      phone
        .state()
        .connectToDevice(id)
        .catch(() => undefined);
      await clock.advance(upTo(500));
    }
    await phone.finish(phone.state().connectToDevice(computer.id));
    // Changing computers lets the phone settle which session is active, so the day takes it over
    // from there.
    day.open = phone.state().activeSessionId;
  },
  'the user answers': ({ phone, pick }) => {
    const { pendingPermissionsByConversation: permissions, pendingQuestionsByConversation: questions } = phone.state();
    for (const { id, sessionID } of Object.values(permissions).flat())
      void phone.state().respondToPermission(sessionID, id, pick(['once', 'always', 'reject']));
    // Gives one list of labels for each question asked: two questions, the first offering 现在 and
    // 稍后, the second no options, are answered with [['现在'], ['好']].
    for (const { id, sessionID, questions: asked } of Object.values(questions).flat())
      void phone.state().respondToQuestion(
        sessionID,
        id,
        asked.map(({ options }) => [options[0]?.label ?? '好']),
      );
  },
  'the user stops a session': (day) => {
    void day.phone.state().stopGeneration(anySession(day).id);
  },
  'the user chooses the road': ({ phone, pick }) => {
    phone.state().setRemotePreference(pick(['webrtc', 'tunnel']));
  },
  'the user goes back': (day) => reopen(day, null),
  'the user looks at older messages': async ({ phone, open }) => {
    if (open !== null) await phone.finish(phone.state().loadOlderMessages(open));
  },
  'the user puts the phone away': async ({ phone, clock, upTo, pick }) => {
    phone.appState.set('background');
    // The limit is drawn before the time, which makes short absences more frequent than one range
    // up to a minute would.
    await clock.advance(upTo(pick([1000, 20_000, 60_000])));
    phone.appState.set('active');
  },
  'the system ends the app': async (day) => {
    const { phone, open } = day;
    phone.host.dispose();
    // The new app gets nothing but what the old one kept. The session is opened again below, as
    // `day.open` outlives the app.
    day.phone = await day.pickUp(phone.kept);
    await reopen(day, open);
  },
};

const acts = Object.entries({ ...onComputer, ...onComputer, ...onLine, ...inHand });

/** Plays until the computer rests and all trouble is over; answers how the phone differs from one that has just read everything. */
export async function playDay(seed: number, say: (line: string) => void = () => undefined) {
  const { random, pick, upTo } = createDice(seed);
  const generation = random() < 0.6 ? 'modern' : pick(generations);
  const home = moveIn(generation, seed, 6);
  const { clock, world } = home;
  // On half of the days the local network loses every request until the faults are cleared, so the
  // phone has to find another road.
  if (random() < 0.5) world.faults.add({ door: 'lan', lose: 'request' });
  const day: Day = { ...home, phone: await home.pickUp(), open: null, pick, upTo };
  const far = pick([0, 50, 400]);
  // Has no `times`: this distance lies under the whole day, and the faults of the acts come on top
  // of it.
  world.faults.add({ delayMs: far, jitterMs: far });
  say(`a ${generation} computer, ${far} ms away`);
  await reopen(day, pick(sessionsOf(day)).id);

  for (let step = 0; step < 12; step++) {
    const [name, act] = pick(acts);
    say(`${(clock.monotonic() / 1000).toFixed(1).padStart(7)} s  ${name}`);
    await act(day);
    // With a limit of 100 ms the next act usually falls into the work of the last one; with 10 s
    // much of it can finish.
    await clock.advance(upTo(pick([100, 1000, 10_000])));
  }

  // Takes away the distance and the loss on the local network too. From here on `playDay` draws
  // nothing more: it only lets things settle and compares.
  world.faults.clear();
  await clock.advance(10_000);
  // Nobody touches a phone that has given up.
  for (let waited = 0; waited < 300_000 && day.phone.state().connectionFence !== 'none'; waited += 5000) await clock.advance(5000);
  // True as well after the user went back, when `day.open` is null: some session is opened, so
  // that there is a conversation to compare.
  if (!sessionsOf(day).some(({ id }) => id === day.open)) await reopen(day, sessionsOf(day)[0]?.id ?? null);
  // The same for a session that could not be read.
  const { refreshConversation, notice } = day.phone.state();
  if (notice?.source === 'conversation' && day.open !== null) await day.phone.finish(refreshConversation(day.open));
  // A turn that gets its permission can go on and ask for the next one, hence four rounds with
  // half a minute each. The name must match its key in `onComputer`; the `?.` would pass over a
  // misspelt one in silence.
  for (let minute = 0; minute < 4; minute++) {
    await onComputer['another device answers']?.(day);
    await clock.advance(30_000);
  }
  // Ended while it renewed its login, the app has asked for a new one.
  if (day.phone.state().accountUser === null) {
    day.phone.host.dispose();
    day.phone = await home.pickUp(day.phone.kept);
    await day.phone.open(day.open);
  }
  // Picked up without anything kept, so all that it shows comes from the computer as it is now. It
  // is the measure for the phone that lived through the day.
  const fresh = await home.pickUp();
  await fresh.open(day.open);
  await clock.advance(2000);
  // As far back as this one has looked.
  const rowsOf = ({ picture: look }: LivePhone) => look().rows.length;
  while (day.open !== null && rowsOf(fresh) < rowsOf(day.phone)) {
    const before = rowsOf(fresh);
    await fresh.finish(fresh.state().loadOlderMessages(day.open));
    // Without this the loop would not end when the computer has no older messages left but the
    // day's phone shows more rows.
    if (rowsOf(fresh) === before) break;
  }
  // Pages of an older computer are joined only when they are read at once.
  if (day.open !== null && day.computer.generation !== 'modern') await fresh.finish(fresh.state().refreshConversation(day.open));
  // An older computer is asked for the tasks when a session is read, and nobody asks twice.
  const { picture } = day.phone;
  const found = differences(
    picture(),
    day.computer.generation === 'modern' ? fresh.picture() : { ...fresh.picture(), tasks: picture().tasks },
  );
  // As the history does it when it opens.
  await day.phone.finish(day.phone.state().refreshConversations());
  // Both sides become lines of the same form. The computer counts milliseconds and the phone holds
  // text, so an `updatedAt` of 0 is written as 1970-01-01T00:00:00.000Z before the two are
  // compared.
  const listed = apart(
    day.phone.state().conversations.map(({ id, title, updatedAt, status }) => `${id} ${title} ${updatedAt} ${status === 'running'}`),
    sessionsOf(day).map(({ id, title, updatedAt, busy }) => `${id} ${title} ${new Date(updatedAt).toISOString()} ${busy}`),
  );
  fresh.host.dispose();
  // An empty `found` means that both agree. The day's phone is handed over still running, and
  // disposing of it is left to the caller.
  return { phone: day.phone, found: [...found, ...listed] };
}
