import { deepEqual } from 'node:assert/strict';
import { DAY, MINUTE } from '../../lib/clock';
import { type Generation, generations } from '../../sandbox/cloud/computers';
import { moveIn } from './prompts/household';
import type { Scenario } from './scenario';

/** How far the phone's clock is ahead of the computer's. */
const differences = [
  ['right', 0],
  ['5 min ahead', 5 * MINUTE],
  ['5 min slow', -5 * MINUTE],
  ['a day ahead', DAY],
  ['a day slow', -DAY],
] as const;

/**
 * Two prompts wait at the computer when the app is closed. One has its turn, the other goes with the computer's program, and after each
 * much is said in the session.
 */
async function tellsWhatIsLost(generation: Generation, ahead: number) {
  const home = await moveIn(generation, ahead);
  const { world, clock, session, computer, state, finish, saved, shown, taken } = home;
  const ask = async (text: string) => {
    world.pace.speed = 0.2;
    await computer.otherDevice.send(session, '一起查一下');
    await clock.advance(2000);
    await home.send(text);
    await finish(state().setActiveSession(null));
    home.phone().host.dispose();
  };
  const comeBackLater = async () => {
    world.pace.speed = 50;
    for (let left = 60; left > 0; left--) {
      await computer.otherDevice.send(session, '还有呢');
      await clock.advance(1000);
    }
    await home.restart();
    await clock.advance(5000);
    await finish(state().reinjectOutbox(session));
    await home.open();
  };
  await ask('再等一下');
  await comeBackLater();
  deepEqual([taken('再等一下'), await saved()], [1, []]);
  await ask('别忘了写测试');
  computer.engine.restart();
  await comeBackLater();
  deepEqual([taken('别忘了写测试'), shown('别忘了写测试'), (await saved()).length], [0, ['failed'], 1]);
}

export const scenario: Scenario = {
  about: 'a phone whose clock is minutes or a day off',
  async run({ say, isShort = false }) {
    for (const [at, generation] of generations.entries())
      for (const [nth, [name, ahead]] of differences.entries()) {
        if (isShort && nth % generations.length !== at) continue;
        await tellsWhatIsLost(generation, ahead);
        say(`${generation.padEnd(8)}${name.padEnd(13)}what had its turn is let go, what was lost can be sent again`);
      }
  },
};
