import { deepEqual } from 'node:assert/strict';
import { DAY, MINUTE } from '../../lib/clock';
import { type Generation, generations } from '../../sandbox/cloud/computers';
import { conversationDotState } from '../../src/features/control-plane/sessions/model/session-groups';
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
 * much is said in the session, which comes slowly.
 */
async function tellsWhatIsLost(generation: Generation, ahead: number) {
  const home = await moveIn(generation, ahead);
  const { world, clock, session, computer, state, finish, saved, shown, taken } = home;
  world.faults.add({ path: 'cursor=', delayMs: 1000 });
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
    await clock.advance(MINUTE);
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
  // What is known to be lost is not looked for again.
  world.log.clear();
  await home.restart();
  deepEqual(world.log.find({ path: 'cursor=' }), []);
}

/** What a user reads of a turn while it runs, in the list, and when somebody goes on in a session that was read before. */
async function lookAround(generation: Generation, ahead: number) {
  const { world, clock, session, computer, state, finish, send, phone } = await moveIn(generation, ahead);
  // Without dates nobody knows how far the clocks are apart.
  if (world.dialect.or('stamps', false, () => true)) return null;
  const list = () =>
    state().conversations.map(({ title, preview, updatedAt }) => [
      title,
      preview,
      Math.round((Date.parse(updatedAt) - clock.wall()) / 1000),
    ]);
  world.pace.speed = 0.5;
  await send('一起查一下');
  await clock.advance(3000);
  const { activeTailStatus: tail, computerAheadMs } = state();
  const seconds = [tail?.elapsedMs, clock.wall() + ahead + computerAheadMs - (tail?.sinceMs ?? 0)].map((ms = 0) => Math.round(ms / 1000));
  const lists = [list()];
  world.pace.speed = 50;
  await clock.advance(10_000);
  lists.push(list());
  state().markConversationRead(session);
  await finish(state().setActiveSession(null));
  await clock.advance(MINUTE);
  await computer.otherDevice.send(session, '还有呢');
  await clock.advance(10_000);
  await finish(state().refreshConversations());
  lists.push(list());
  const dots = state().conversations.map((row) => conversationDotState(row, 0, state().conversationReadAtById[row.id] ?? 0));
  phone().host.dispose();
  return { seconds, lists, dots };
}

/** The phone's clock is set while the app is behind others, and the cloud cannot be reached when it comes back. */
async function findsItsComputerAtHome(generation: Generation, ahead: number) {
  const { world, clock, computer, state, setClock, send, taken, phone } = await moveIn(generation);
  const { appState, host } = phone();
  for (const door of ['tunnel', 'server', 'account'] as const) world.faults.add({ door, lose: 'request' });
  computer.direct.available = false;
  appState.set('background');
  await clock.advance(MINUTE);
  setClock(ahead);
  appState.set('active');
  await clock.advance(10_000);
  await send('继续');
  deepEqual([state().transportMode, taken('继续')], ['lan-direct', 1]);
  host.dispose();
}

export const scenario: Scenario = {
  about: 'a phone whose clock is minutes or a day off',
  async run({ say, isShort = false }) {
    for (const [at, generation] of generations.entries()) {
      const right = await lookAround(generation, 0);
      for (const [nth, [name, ahead]] of differences.entries()) {
        deepEqual(await lookAround(generation, ahead), right);
        await findsItsComputerAtHome(generation, ahead);
        if (isShort && nth % generations.length !== at) continue;
        await tellsWhatIsLost(generation, ahead);
        say(
          `${generation.padEnd(8)}${name.padEnd(13)}a turn runs for ${right?.seconds.join(' and ') ?? 'some'} s, and what was lost can be sent again`,
        );
      }
    }
  },
};
