// Everything that can go wrong around a phone: with its storage, on its lines, at the services and in the user's hand.
import { wait } from '../../../lib/clock';
import { generations } from '../../../sandbox/cloud/computers';
import { troubles } from '../../../sandbox/wire/troubles';
import { createStorageProcess, type StorageFault, type StorageProcess } from '../../../src/platform/storage-faults';
import { people, type Day } from './day';

/** Of one phone. Each run of the app has a process of its own. */
export function createWeakStorage({ pick, upTo, clock }: Pick<Day, 'pick' | 'upTo' | 'clock'>) {
  let refused = 0;
  let isFull = false;
  let slowness = 0;
  let endsIn = Infinity;
  let how: StorageFault = 'end-before';
  return {
    process(): StorageProcess {
      endsIn = Infinity;
      const process = createStorageProcess(({ kind }) => {
        if (kind === 'change' && --endsIn < 0) return how;
        return upTo(99) < refused || (isFull && kind === 'change') ? 'fail' : undefined;
      });
      return {
        get changes() {
          return process.changes;
        },
        get ended() {
          return process.ended;
        },
        callNow: process.callNow,
        async call(kind, key, run) {
          if (slowness > 0) await wait(clock, upTo(slowness));
          return process.call(kind, key, run);
        },
      };
    },
    heal() {
      refused = 0;
      isFull = false;
      slowness = 0;
      endsIn = Infinity;
    },
    acts: {
      'the phone is full for a while': () => {
        isFull = true;
        clock.schedule(() => {
          isFull = false;
        }, upTo(20_000));
      },
      'storage is slow': () => {
        slowness = pick([0, 20, 300]);
      },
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
  'a proxy loses what was answered': () => world.faults.add({ instead: { status: 502, body: 'bad gateway' }, chance: 0.5, times: 6 }),
  'nobody answers': () => world.faults.add({ silent: true, chance: 0.4, times: 4 }),
  'the line of events falls silent': () => {
    world.faults.add({ ...troubles.muteEvents(upTo(20)), times: 1 });
    world.lines.break();
  },
  'a hotel answers': () => world.faults.add({ ...troubles.portal(), times: 5, chance: 0.5 }),
  'the token expires': world.account.tokens.expireAccess,
  'the login is over': () => {
    world.faults.add({ ...troubles.refuseRefresh(), times: 1 });
    world.account.tokens.expireAccess();
  },
  'the computer restarts': () => {
    world.computer(pick(people).computer).engine.restart();
  },
  'the computer forgets what it was asked': () => {
    world.computer(pick(people).computer).engine.restart({ forgets: true });
  },
  'another program takes the place of the computer’s': () => {
    world.computer(pick(people).computer).replaceProgram(pick(generations));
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
