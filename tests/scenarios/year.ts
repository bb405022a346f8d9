import { ok } from 'node:assert/strict';
import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';
import { startPhone, type KeptByPhone } from '../whole-phone';
import type { Scenario } from './scenario';
import { meetUser, type EverydayUser } from './year/user';

/** What the phone takes. */
const NAMES = {
  disk: 'KB on the disk',
  written: 'KB written a day',
  memory: 'KB in memory',
  start: 'ms for a start',
  open: 'ms for opening a session',
} as const;
type Figures = Partial<Record<keyof typeof NAMES, number>>;
const names = Object.keys(NAMES) as (keyof typeof NAMES)[];

const DAYS = 30;
/** The last month beside an earlier one. What the list has shown stays in memory until the app ends. */
const MOST = { disk: 1.2, written: 1.2, memory: 1.5, start: 1.2, open: 1.2 } as const;
/** A difference of so few milliseconds is chance. */
const CHANCE = 3;

setFlagsFromString('--expose-gc');
// Otherwise what other programs have left would go in the middle of it.
setFlagsFromString('--no-flush-bytecode');
const collectGarbage = runInNewContext('gc') as () => void;
const usedMemory = async () => {
  for (let at = 0; at < 3; at++) {
    collectGarbage();
    // What has ended lets go of the rest.
    await new Promise(setImmediate);
  }
  return process.memoryUsage().heapUsed / 1000;
};
/** Of the processor: the clock would count other programs as well. */
const now = () => {
  const { user, system } = process.cpuUsage();
  return (user + system) / 1000;
};

function sizeOf({ saved, texts, files = new Map() }: KeptByPhone): number {
  let size = 0;
  for (const [key, text] of [...saved, ...texts]) size += key.length + text.length;
  for (const entry of files.values()) size += entry.size;
  return size / 1000;
}

const copyOf = ({ saved, texts, files = new Map() }: KeptByPhone): KeptByPhone => ({
  saved: new Map(saved),
  texts: new Map(texts),
  files: new Map(Array.from(files, ([path, entry]) => [path, { ...entry, pieces: [...entry.pieces] }])),
});

/** Starts the app on a copy of what was kept, and opens the newest sessions, without a network: two phones cannot share a login. */
async function startOn(kept: KeptByPhone, { world, clock }: EverydayUser): Promise<Figures> {
  const heal = world.faults.add({ lose: 'request' });
  const copy = copyOf(kept);
  collectGarbage();
  const begun = now();
  const phone = startPhone(world, clock, copy);
  await clock.advance(100);
  const start = now() - begun;
  const opened: number[] = [];
  for (const { id } of phone.state().conversations.slice(0, 20)) {
    const since = now();
    await phone.finish(phone.state().setActiveSession(id, true));
    if (phone.state().activeSessionRows.length > 0) opened.push(now() - since);
  }
  ok(opened.length > 0);
  phone.host.dispose();
  heal();
  return { start, open: opened.reduce((sum, ms) => sum + ms) / opened.length };
}

/** The quickest tries on each of what was kept. They take turns, so that other programs disturb them alike. */
async function timesOn(all: readonly KeptByPhone[], user: EverydayUser, turns: number): Promise<readonly Figures[]> {
  const best = all.map(() => ({ start: Infinity, open: Infinity }));
  for (let turn = 0; turn < turns; turn++)
    for (const [at, kept] of all.entries()) {
      const { start = 0, open = 0 } = await startOn(kept, user);
      const before = best[at] ?? { start, open };
      best[at] = { start: Math.min(before.start, start), open: Math.min(before.open, open) };
    }
  return best;
}

const lineOf = (figures: Figures) => names.map((name) => `${(figures[name]?.toFixed(0) ?? '').padStart(7)} ${NAMES[name]}`).join(',');

export const scenario: Scenario = {
  about: 'a year of an everyday user, and what the phone takes after each month; with a number, only such a part of what he does',
  async run({ say, words, isShort = false }) {
    const months = isShort ? 4 : 12;
    const part = Number(words[0] ?? (isShort ? 0.1 : 1));
    // Who does all of it fills the phone's room for copies in that time; who does less has to tidy up.
    const [full, most] = part < 1 ? [2, Math.ceil(60 * part)] : [9, 1000];
    const user = await meetUser(part, most);
    const all: { readonly kept: KeptByPhone; readonly figures: Figures }[] = [];
    for (let month = 1; month <= months; month++) {
      let disk = 0;
      const writtenBefore = user.written();
      for (let day = 1; day <= DAYS; day++) {
        await user.liveADay();
        disk += sizeOf(user.kept) / DAYS;
        if (day === DAYS) user.restartComputer();
      }
      const [times] = await timesOn([user.kept], user, isShort ? 1 : 5);
      const figures: Figures = { disk, written: (user.written() - writtenBefore) / 1000 / DAYS, ...times };
      // From then on the app is not ended.
      if (month <= full || month === months) {
        const before = await usedMemory();
        user.endApp();
        figures.memory = before - (await usedMemory());
        await user.start();
      }
      all.push({ kept: copyOf(user.kept), figures });
      say(`month ${month}`.padEnd(10) + lineOf(figures));
    }

    const compared = [all[full - 1], all.at(-1)].flatMap((month) => month ?? []);
    const times = await timesOn(
      compared.map(({ kept }) => kept),
      user,
      isShort ? 1 : 40,
    );
    const [before = {}, last = {}] = compared.map(({ figures }, at) => ({ ...figures, ...times[at] }));
    say(`\n${`month ${full}`.padEnd(10)}${lineOf(before)}\nlast      ${lineOf(last)}`);
    // Among the tests memory and times say nothing: others share the process and the machine.
    for (const name of isShort ? (['disk', 'written'] as const) : names)
      ok((last[name] ?? 0) <= MOST[name] * (before[name] ?? 0) + CHANCE, `more than ${MOST[name]} times as many ${NAMES[name]}`);
  },
};
