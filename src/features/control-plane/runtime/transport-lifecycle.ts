// How long the connections may outlive the app's time in the background, and whether to check them on return.
//
//   active ──leaves──▶ away, grace running ──15 s──▶ expired: the connections are suspended
//      ◀──────────────── returns ────────────────────┘
import { momentOf, msSince, type Clock, type Moment } from '../../../../lib/clock';
import type { AppStateName } from '../../../platform/app-state/port';
import type { Release } from './lifecycle';

const BACKGROUND_GRACE_MS = 15_000;

interface Away extends Moment {
  /** Under which account and computer the app left. Time spent away under another one does not count. */
  readonly owner: string;
  expired: boolean;
}

interface ReturnFromBackground {
  readonly awayMs: number;
  needCheck(hasHealthyPath: () => boolean): boolean;
}

type TransportTransition =
  | { readonly state: 'held' | 'background' }
  | { readonly state: 'active'; readonly previous: ReturnFromBackground | null };

interface TransportLifecycleDeps {
  readonly clock: Clock;
  readonly owner: () => string;
  readonly isCurrent: () => boolean;
  readonly noteAway: () => void;
  /** Called once when the grace has ended with the app away, at the latest when it is back. */
  readonly expire: () => void;
}

interface TransportLifecycle {
  transition(state: AppStateName): TransportTransition;
  dispose(): void;
}

export function createTransportLifecycle(deps: TransportLifecycleDeps): TransportLifecycle {
  const { clock, owner, isCurrent } = deps;
  let away: Away | undefined;
  let cancelGrace: Release = () => undefined;

  const clear = () => {
    cancelGrace();
    away = undefined;
  };

  const leave = () => {
    const current = owner();
    if (away?.owner === current) return;
    clear();
    const record: Away = { ...momentOf(clock), owner: current, expired: false };
    away = record;
    deps.noteAway();
    cancelGrace = clock.schedule(() => {
      if (away !== record || !isCurrent() || owner() !== record.owner) return;
      record.expired = true;
      deps.expire();
    }, BACKGROUND_GRACE_MS);
  };

  const comeBack = (): ReturnFromBackground | null => {
    const record = away;
    clear();
    if (record === undefined) return null;
    // Whoever took over meanwhile could not connect yet.
    if (record.owner !== owner()) return { awayMs: 0, needCheck: (hasHealthyPath) => !hasHealthyPath() };
    // Timers stand still while the phone sleeps: the grace may have passed unnoticed.
    const awayMs = msSince(clock, record);
    const expired = record.expired || awayMs >= BACKGROUND_GRACE_MS;
    if (expired && !record.expired) deps.expire();
    return { awayMs, needCheck: (hasHealthyPath) => expired || !hasHealthyPath() };
  };

  return {
    transition(state) {
      if (state === 'inactive' || !isCurrent()) return { state: 'held' };
      if (state === 'active') return { state: 'active', previous: comeBack() };
      leave();
      return { state: 'background' };
    },
    dispose: clear,
  };
}
