// What a generation holds for an owner: an account, a computer, a session. When the owner changes, all work for it stops
// before anybody can see the new state, and what it held is released afterwards, in a fixed order.
import { runAll } from '../../../../lib/scope';
import type { Captures } from '../../../../lib/transition';
import type { Release } from './lifecycle';

/** In the order of their release. Each is named after the service that provides it, if not said otherwise. */
export const RESOURCES = [
  'recovery',
  'link',
  /** All reads under way: their epoch turns. */
  'reads',
  /** Files on their way between phone and computer. */
  'carrying',
  'direct',
  /** The open line of events. */
  'stream',
  /** A start of `catchUp`. */
  'starting',
  'ledger',
  /** Drawings under way, and with the computer every projection. */
  'sessions',
  'sync',
  'answers',
  /** The data channel's signs of life: those of a phone that sleeps would only wake it. */
  'heartbeat',
  /** The peers' data channel. */
  'channel',
  /** The ticket of the local network. */
  'ticket',
  /** What is saved is protected, and requests are counted, for the owner who takes over. */
  'protection',
] as const;
type ResourceName = (typeof RESOURCES)[number];

const ofComputer = [
  'recovery',
  'link',
  'reads',
  'carrying',
  'direct',
  'stream',
  'ledger',
  'sessions',
  'sync',
  'answers',
  'channel',
  'ticket',
] as const;

/** What is given up when. What a row does not name goes on. */
export const GIVEN_UP = {
  /** Signed in or out. */
  login: ofComputer,
  /** Another computer is chosen, or none. */
  computer: ofComputer,
  /** The network is gone. */
  offline: ['recovery', 'reads', 'carrying', 'stream'],
  /** Another network has taken its place. */
  network: ['carrying'],
  /** The app has been behind others for 15 seconds. */
  background: ['recovery', 'reads', 'direct', 'stream', 'heartbeat'],
  /** Another session is opened, or the open one is left. The line stays until the new one is there. */
  session: ['reads', 'starting'],
  /** Local network or tunnel adopted, the local network dropped, or no road found. */
  road: ['carrying', 'stream', 'channel'],
  /** A data channel takes over, and has a line of its own already. */
  channelAdopted: ['carrying'],
  /** A data channel takes over without a line. */
  channelWithoutLine: ['carrying', 'stream'],
  channelLost: ['recovery', 'carrying', 'stream', 'channel'],
  /** The user wants the tunnel. */
  tunnelChosen: ['recovery', 'carrying', 'channel'],
  /** The line's sign-in was refused. */
  refused: ['stream', 'ticket'],
  /** Events of another scope are applied from now on, and the line that told them belongs to the one before. */
  scope: ['ledger', 'sessions', 'stream'],
  /** The computer speaks another protocol. */
  protocol: ['ledger', 'sessions', 'stream'],
} as const satisfies Readonly<Record<string, readonly ResourceName[]>>;
export type GivenUpBy = keyof typeof GIVEN_UP;

/** Why a resource is given up. A change of protocol keeps some of what a change of owner drops; an end keeps nothing. */
type RetireCause = 'owner' | 'profile' | 'end';

export interface Retirement {
  readonly cause: RetireCause;
  /** The owner key of the computer that takes over; null for none. */
  readonly nextPc: string | null;
}

/** Stops the work at once and answers what releases it; nothing when there is nothing left to release. */
type Fence = (retirement: Retirement) => Release | undefined;

export interface Resources {
  /** A service says how its share of a resource is given up. */
  provide(name: ResourceName, fence: Fence): void;
  /**
   * Stops a resource. Within a commit the release follows by itself, and a resource that is named twice is stopped once.
   * Outside of one the caller releases it. A `fence` of the caller's stands in for the provided ones.
   */
  captureResource(name: ResourceName, retirement?: Retirement, fence?: Fence): Release;
  /** Runs `work` as the part of a commit that stops things; `captures` releases them when the commit is done. */
  duringCommit(captures: Captures, work: () => void): void;
  /** Stops everything, as the generation ends. */
  captureAll(): Release;
}

const FAILURE = 'runtime_resources_release_failed';
const nothing = () => undefined;
const ended: Retirement = { cause: 'end', nextPc: null };

/** These outlast a generation: the one that follows it works for the same owner. */
const keptBetweenGenerations: readonly ResourceName[] = ['sync', 'protection'];

export function createResources(): Resources {
  const fences = new Map<ResourceName, Fence[]>();
  let commit: { readonly captures: Captures; readonly taken: Map<ResourceName, Release> } | undefined;

  const captureResource: Resources['captureResource'] = (name, retirement = { cause: 'owner', nextPc: null }, fence) => {
    const before = commit?.taken.get(name);
    if (before !== undefined) return before;
    const releases: Release[] = [];
    try {
      for (const stop of fence === undefined ? (fences.get(name) ?? []) : [fence]) releases.push(stop(retirement) ?? nothing);
    } catch (error) {
      // What was stopped so far stays stopped, so nobody may hold on to it.
      runAll([...releases, failing(error)], FAILURE);
    }
    const release = once(() => {
      runAll(releases, FAILURE);
    });
    commit?.taken.set(name, release);
    commit?.captures.add(release, RESOURCES.indexOf(name));
    return release;
  };

  return {
    provide(name, fence) {
      fences.set(name, [...(fences.get(name) ?? []), fence]);
    },
    captureResource,
    duringCommit(captures, work) {
      commit = { captures, taken: new Map() };
      try {
        work();
      } finally {
        commit = undefined;
      }
    },
    captureAll() {
      const releases = RESOURCES.filter((name) => !keptBetweenGenerations.includes(name)).map((name) => {
        try {
          return captureResource(name, ended);
        } catch (error) {
          return failing(error);
        }
      });
      return () => {
        runAll(releases, FAILURE);
      };
    },
  };
}

const failing = (error: unknown): Release => {
  return () => {
    throw error;
  };
};

function once(run: Release): Release {
  let done = false;
  return () => {
    if (done) return;
    done = true;
    run();
  };
}
