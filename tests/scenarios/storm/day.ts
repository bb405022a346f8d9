// What a user of the phone works with while everything around it fails. The app may end at any moment: then another one stands in
// its place, on what is left.
import { createManualClock, type ManualClock } from '../../../lib/manual-clock';
import { createSeededRandom } from '../../../lib/random';
import { mara, xiaohe } from '../../../sandbox/people/who';
import { createWorld, type World } from '../../../sandbox/world';
import { createDice } from '../../dice';
import type { WholePhone } from '../../whole-phone';

export const people = [
  { id: String(xiaohe), phone: '13800138001', computer: 'pc-studio', friend: String(mara) },
  { id: String(mara), phone: '13800138002', computer: 'pc-nordlicht', friend: String(xiaohe) },
] as const;
export type Person = (typeof people)[number];

export interface Day {
  readonly world: World;
  readonly clock: ManualClock;
  readonly pick: <T>(entries: readonly T[]) => T;
  /** A whole number. */
  readonly upTo: (most: number) => number;
  /** A text that nobody has written before. */
  readonly words: (kind: string) => string;
  phone(): WholePhone;
  /** Whoever is signed in. */
  user(): Person | undefined;
  /** Remembers the work until it ends. Answers whether it was done; nobody hears of it when the app has ended meanwhile. */
  begin(name: string, work: Promise<unknown>): Promise<boolean>;
}

/** The day without its user. `chores`: how many small sessions each computer holds. */
export function drawDay(seed: number, chores: number) {
  const clock = createManualClock();
  let texts = 0;
  return {
    ...createDice(seed),
    clock,
    world: createWorld({ clock, random: createSeededRandom(seed), chores }),
    words: (kind: string) => `${kind} ${++texts}`,
  };
}

/** Something that the app lets its user do, and what it has promised of that. */
export interface Use {
  readonly acts: Readonly<Record<string, () => unknown>>;
  /** After a calm while. Answers every promise that was broken. */
  check(): Promise<readonly string[]>;
}
