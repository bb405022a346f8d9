// A computer and the phones that follow it. Time passes only when the story says so.
import { createManualClock } from '../../../lib/manual-clock';
import { createSeededRandom } from '../../../lib/random';
import type { Generation } from '../../../sandbox/cloud/computers';
import { createWorld } from '../../../sandbox/world';
import type { StorageProcess } from '../../../src/platform/storage-faults';
import { newPhone, startPhone, type KeptByPhone, type WholePhone } from '../../whole-phone';
import { pictureOf, type Picture } from './picture';

const computers: Readonly<Record<Generation, string>> = { modern: 'pc-studio', middle: 'pc-nordlicht', old: 'pc-attic' };

const PASSWORD = 'Orvo2027';

export interface LivePhone extends WholePhone {
  /** What it has saved. */
  readonly kept: KeptByPhone;
  /** As the screen of a conversation does; null leaves it. */
  open(sessionId: string | null): Promise<void>;
  /** As the history does it: what is known of the session is enough, unless that is nothing. */
  lookAt(sessionId: string): Promise<void>;
  picture(): Picture;
}

/** `chores`: how many small sessions the computer holds besides the told ones. */
export function moveIn(generation: Generation, seed = 1, chores = 10) {
  const clock = createManualClock();
  const world = createWorld({ clock, random: createSeededRandom(seed), chores });
  const computer = world.computer(computers[generation]);
  const owner = world.account.people.find(({ id }) => id === computer.ownerId);

  return {
    clock,
    world,
    computer,
    /** On what another phone has kept, the app finds login and computer there. `process` decides which calls on storage fail. */
    async pickUp(kept = newPhone(), process?: StorageProcess): Promise<LivePhone> {
      const phone = startPhone(world, clock, kept, process);
      await clock.advance(10);
      const { state, finish } = phone;
      if (state().accountUser === null) {
        await finish(state().loginToAccount(owner?.phone ?? '', PASSWORD));
        await finish(state().connectToDevice(computer.id));
      }
      const open = async (id: string | null) => {
        void state().setActiveSession(id);
        if (id !== null) await finish(state().refreshConversation(id));
      };
      return {
        ...phone,
        kept,
        open,
        async lookAt(id) {
          await finish(state().setActiveSession(id, true));
          if (state().activeSessionRows.length === 0) await open(id);
        },
        picture: () => pictureOf(state()),
      };
    },
  };
}
export type Home = ReturnType<typeof moveIn>;
