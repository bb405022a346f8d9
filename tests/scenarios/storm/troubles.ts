// Everything that can go wrong around a phone: with its storage, on its lines, at the services and in the user's hand.
import { troubles } from '../../../sandbox/wire/troubles';
import { createStorageProcess, type StorageFault } from '../../../src/platform/storage-faults';
import { people, type Day } from './day';

/** Of one phone. Each run of the app has a process of its own. */
export function createWeakStorage({ pick, upTo, clock }: Pick<Day, 'pick' | 'upTo' | 'clock'>) {
  let refused = 0;
  let endsIn = Infinity;
  let how: StorageFault = 'end-before';
  return {
    process() {
      endsIn = Infinity;
      return createStorageProcess(({ kind }) => {
        if (kind === 'change' && --endsIn < 0) return how;
        return upTo(99) < refused ? 'fail' : undefined;
      });
    },
    heal() {
      refused = 0;
      endsIn = Infinity;
    },
    acts: {
      'the app dies at a write': () => {
        endsIn = upTo(20);
        how = pick(['end-before', 'end-half', 'end-after']);
      },
      'storage fails for a while': () => {
        refused = pick([10, 50, 100]);
        clock.schedule(() => {
          refused = 0;
        }, upTo(20_000));
      },
    },
  };
}

export const onTheWay = ({ world, clock, phone, pick, upTo }: Day) => ({
  'every line breaks': world.lines.break,
  'requests are lost': () => world.faults.add({ lose: 'request', chance: 0.4, times: 8 }),
  'replies are lost': () => world.faults.add({ lose: 'reply', chance: 0.4, times: 8 }),
  // The account service knows no names of requests; the computers do.
  'requests come twice': () => world.faults.add({ door: pick(['tunnel', 'lan', 'channel']), repeat: true, times: 4 }),
  'all is slow': () => world.faults.add({ delayMs: upTo(3000), jitterMs: 1000, times: 10 }),
  'replies are damaged': () => world.faults.add({ damaged: true, chance: 0.5, times: 6 }),
  'a hotel answers': () => world.faults.add({ ...troubles.portal(), times: 5, chance: 0.5 }),
  'the token expires': world.account.tokens.expireAccess,
  'the login is over': () => {
    world.faults.add({ ...troubles.refuseRefresh('invalid_grant'), times: 1 });
    world.account.tokens.expireAccess();
  },
  'the computer restarts': () => {
    world.computer(pick(people).computer).engine.restart();
  },
  'the clock jumps': () => {
    clock.jumpWall(pick([-300_000, 300_000, 3_600_000]));
  },
  'another network': () => {
    phone().networkInfo.set({ type: pick(['wifi', 'cellular']), connected: true });
  },
  'no network': async () => {
    phone().networkInfo.set({ type: 'none', connected: false });
    await clock.advance(upTo(20_000));
    phone().networkInfo.set({ type: 'wifi', connected: true });
  },
  'the phone is put away': async () => {
    phone().appState.set('background');
    await clock.advance(upTo(60_000));
    phone().appState.set('active');
  },
});
