// A computer and phones that follow it. Time passes only when the story says so.
import { createManualClock } from '../../../lib/manual-clock';
import { createSeededRandom } from '../../../lib/random';
import { createWorld } from '../../../sandbox/world';
import { newPhone, startPhone, type KeptByPhone, type WholePhone } from '../../whole-phone';
import { pictureOf } from './picture';

export const generations = {
  modern: 'pc-studio',
  middle: 'pc-nordlicht',
  old: 'pc-attic',
} as const;
export type Generation = keyof typeof generations;

const PASSWORD = 'Orvo2027';

export interface LivePhone extends WholePhone {
  readonly kept: KeptByPhone;
  open(sessionId: string | null): Promise<void>;
  picture(): readonly string[];
}

export function moveIn(generation: Generation, seed: number, chores?: number) {
  const clock = createManualClock();
  const random = createSeededRandom(seed);
  const world = createWorld({ clock, random, ...(chores === undefined ? {} : { chores }) });
  const computer = world.computer(generations[generation]);
  const owner = world.account.people.find(({ id }) => id === computer.ownerId);

  /** On what another phone has kept, the app finds login and computer there. */
  const pickUp = async (kept = newPhone()): Promise<LivePhone> => {
    const phone = startPhone(world, clock, kept);
    await clock.advance(10);
    if (phone.state().accountUser === null) {
      await phone.finish(phone.state().loginToAccount(owner?.phone ?? '', PASSWORD));
      await phone.finish(phone.state().connectToDevice(computer.id));
    }
    return {
      ...phone,
      kept,
      async open(id) {
        const { setActiveSession, refreshConversation } = phone.state();
        void setActiveSession(id);
        if (id !== null) await phone.finish(refreshConversation(id));
      },
      picture: () => pictureOf(phone.state()),
    };
  };
  return { clock, random, world, computer, pickUp };
}
export type Home = ReturnType<typeof moveIn>;
