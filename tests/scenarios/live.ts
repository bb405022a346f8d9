import { deepEqual, equal, ok } from 'node:assert/strict';
import { type Generation, generations } from '../../sandbox/cloud/computers';
import type { FaultRule } from '../../sandbox/wire/faults';
import { troubles } from '../../sandbox/wire/troubles';
import { moveIn, type Home } from './live/home';
import { differences } from './live/picture';
import { playDay } from './live/play';
import type { Scenario, Stage } from './scenario';

/** What befalls the next lines of events. */
const onNextLine = (rule: FaultRule) => (home: Home) => {
  home.world.faults.add({ ...rule, times: 1 });
  home.world.lines.break();
};
/** The phone hears nothing while the computer's log grows by this many events. */
const missed = (events: number) => async (home: Home, phone: Phone) => {
  phone.networkInfo.set({ type: 'none', connected: false });
  const { engine, otherDevice } = home.computer;
  const id = engine.sessions.all().at(-1)?.id ?? '';
  for (let count = 0; count < events; count++) await otherDevice.rename(id, `${count}`);
  await home.clock.advance(10_000);
  phone.networkInfo.set({ type: 'wifi', connected: true });
};
type Phone = Awaited<ReturnType<Home['pickUp']>>;

const befalls: Readonly<Record<string, (home: Home, phone: Phone) => unknown>> = {
  nothing: () => undefined,
  'the line breaks': ({ world }) => {
    world.lines.break();
  },
  'the line falls silent': onNextLine(troubles.muteEvents(5)),
  'a last event is lost': onNextLine(troubles.dropEvent('新名字')),
  'events come twice': onNextLine(troubles.repeatEvent(4)),
  'the program restarts': ({ computer }) => {
    computer.engine.restart();
  },
  'it restarts twice': async ({ computer, clock }) => {
    computer.engine.restart();
    await clock.advance(50);
    computer.engine.restart();
  },
  ...Object.fromEntries(
    generations.map((generation) => [
      `a program of the ${generation} kind takes its place`,
      ({ computer }: Home) => {
        computer.replaceProgram(generation);
      },
    ]),
  ),
  '2,000 events are missed': missed(2000),
  'more are missed than the computer keeps': missed(6000),
  'a cut is forgotten': ({ world }) => {
    world.faults.add(troubles.staleCut(1));
    world.lines.break();
  },
  'a cut is forgotten twice': ({ world }) => {
    world.faults.add(troubles.staleCut(2));
    world.lines.break();
  },
  'the phone sits in a train': ({ world }) => {
    world.faults.add({ jitterMs: 900 });
    world.faults.add({ lose: 'request', chance: 0.2 });
    world.lines.break();
  },
};

/** A turn, a new name, a session less and a question, all from another device, around the trouble. */
async function live(generation: Generation, name: string) {
  const home = moveIn(generation);
  const { world, clock, computer } = home;
  world.faults.add({ door: 'lan', lose: 'request' });
  const phone = await home.pickUp();
  const [open = '', renamed = '', removed = '', asking = ''] = computer.engine.sessions.all().flatMap(({ id, busy }) => (busy ? [] : [id]));
  await phone.open(open);
  await clock.advance(5000);
  world.log.clear();

  await computer.otherDevice.send(open, '你好');
  await clock.advance(300);
  await befalls[name]?.(home, phone);
  await clock.advance(1000);
  await computer.otherDevice.remove(removed);
  await computer.otherDevice.send(asking, '删除旧文件');
  await clock.advance(10_000);
  await computer.otherDevice.rename(renamed, '新名字');

  const since = clock.monotonic();
  let settled = since;
  let last = phone.picture();
  for (let second = 0; second < 60; second++) {
    await clock.advance(1000);
    const now = phone.picture();
    if (differences(now, last).length > 0) settled = clock.monotonic();
    last = now;
  }
  const requests = world.log.find({ computer: computer.id }).length;
  world.faults.clear();
  if (phone.state().connectionFence !== 'none') await phone.finish(phone.state().connect());
  const fresh = await home.pickUp();
  await fresh.open(open);
  await clock.advance(2000);
  const found = differences(phone.picture(), fresh.picture());
  ok(phone.state().pendingPermissionsByConversation[asking]);
  phone.host.dispose();
  fresh.host.dispose();
  return { found, requests, seconds: (settled - since) / 1000 };
}

async function tellDay(seed: number, { say }: Stage): Promise<void> {
  const { phone, found } = await playDay(seed, say);
  phone.host.dispose();
  for (const line of found) say(`  ${line}`);
  equal(found.length, 0);
}

export const scenario: Scenario = {
  about: 'follows a computer through each trouble and compares with a phone that has just read everything; with a number, one mixed day',
  async run(stage) {
    const [seed] = stage.words;
    if (seed !== undefined) return tellDay(Number(seed), stage);
    for (const generation of generations) {
      stage.say(`\n${generation} computer`);
      for (const name of Object.keys(befalls)) {
        const { found, requests, seconds } = await live(generation, name);
        stage.say(`  ${name.padEnd(40)} ${String(requests).padStart(2)} requests, in step ${seconds} s after the last change`);
        deepEqual({ generation, name, found }, { generation, name, found: [] });
      }
    }
  },
};
