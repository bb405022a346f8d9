// The phone's link to one computer. Reasons to recover it that come close together become one round, and whatever was set up for
// the link ends with it, so that nothing of one account or computer outlives a change to another.
import type { Clock } from '../../../../lib/clock';
import { codedError } from '../../../../lib/coded-error';
import type { LinkOwner } from '../core/owner-keys';

type Release = () => void;

interface LinkSession {
  readonly id: string;
  readonly owner: LinkOwner;
  readonly generation: number;
}

interface Round<Result> {
  readonly key: string;
  readonly result: Promise<Result>;
  readonly resolve: (result: Result) => void;
  readonly reject: (error: unknown) => void;
  isRunning: boolean;
  cancelTimer: Release | undefined;
}

interface RecoverOptions {
  /** Ends the waiting or running round instead of joining it. */
  readonly supersede?: boolean;
  /** Requests on another network than the round's begin a new one. */
  readonly network?: string;
}

const ownerFields = ['accountId', 'deviceId', 'environment', 'scope'] as const;

export class LinkCoordinator<Result> {
  readonly #schedule: Clock['schedule'];
  readonly #debounceMs: number;
  readonly #timers = new Set<Release>();
  readonly #subscriptions = new Set<Release>();
  readonly #leases = new Set<Release>();
  readonly #held = [this.#timers, this.#subscriptions, this.#leases];
  #session: LinkSession | null = null;
  #generation = 0;
  #round: Round<Result> | undefined;
  #rounds = 0;

  constructor({ schedule }: Pick<Clock, 'schedule'>, debounceMs = 250) {
    this.#schedule = schedule;
    this.#debounceMs = Math.max(0, debounceMs);
  }

  get current(): LinkSession | null {
    return this.#session;
  }

  get currentGeneration(): number {
    return this.#generation;
  }

  /** A round has begun to run and has not ended. */
  get isRecovering(): boolean {
    return this.#round?.isRunning === true;
  }

  /** How many rounds have run. */
  get rounds(): number {
    return this.#rounds;
  }

  /** Ends the session before it with everything that it owned. */
  beginSession(owner: LinkOwner): LinkSession {
    const generation = ++this.#generation;
    for (const release of this.#owned()) release();
    const round = this.#takeRound();
    if (round?.isRunning === false) round.reject(superseded());
    this.#session = { id: `session-${generation}`, owner, generation };
    return this.#session;
  }

  accepts(owner: LinkOwner, generation: number): boolean {
    const session = this.#session;
    return session?.generation === generation && ownerFields.every((field) => session.owner[field] === owner[field]);
  }

  /** Answers with the round's result; a round that gives way to another fails with "link_recovery_superseded". */
  recover(run: (generation: number) => Promise<Result>, { supersede = false, network = '' }: RecoverOptions = {}): Promise<Result> {
    const session = this.#session;
    if (session === null) return Promise.reject(codedError('link_coordinator_closed'));
    const key = `${session.generation}:${network}`;
    if (this.#round !== undefined) {
      if (!supersede && this.#round.key === key) return this.#round.result;
      this.#takeRound()?.reject(superseded());
    }
    const round = createRound<Result>(key);
    this.#round = round;
    const launch = () => {
      round.cancelTimer = undefined;
      round.isRunning = true;
      this.#rounds++;
      const running = new Promise<Result>((resolve) => {
        resolve(run(session.generation));
      });
      const end = () => {
        if (this.#round === round) this.#round = undefined;
      };
      running.finally(end).then(round.resolve, round.reject);
    };
    if (this.#debounceMs === 0) launch();
    else round.cancelTimer = this.#schedule(launch, this.#debounceMs);
    return round.result;
  }

  /** Has the release run when the session ends. The result runs it early, once. */
  trackTimer(release: Release): Release {
    return track(this.#timers, release);
  }

  trackSubscription(release: Release): Release {
    return track(this.#subscriptions, release);
  }

  trackLease(release: Release): Release {
    return track(this.#leases, release);
  }

  counts() {
    return { timers: this.#timers.size, subscriptions: this.#subscriptions.size, leases: this.#leases.size };
  }

  /** Ends the session at once; the result releases what it owned. */
  detach(): Release {
    const round = this.#takeRound();
    const owned = this.#owned();
    for (const held of this.#held) held.clear();
    this.#session = null;
    return () => {
      if (round?.isRunning === false) round.reject(superseded());
      for (const release of owned) release();
    };
  }

  close(): void {
    this.detach()();
  }

  #owned(): readonly Release[] {
    return this.#held.flatMap((held) => [...held]);
  }

  #takeRound(): Round<Result> | undefined {
    const round = this.#round;
    this.#round = undefined;
    round?.cancelTimer?.();
    return round;
  }
}

const superseded = () => codedError('link_recovery_superseded');

function createRound<Result>(key: string): Round<Result> {
  let resolve!: Round<Result>['resolve'];
  let reject!: Round<Result>['reject'];
  const result = new Promise<Result>((settle, fail) => {
    resolve = settle;
    reject = fail;
  });
  return { key, result, resolve, reject, isRunning: false, cancelTimer: undefined };
}

function track(held: Set<Release>, release: Release): Release {
  let isReleased = false;
  const once = () => {
    if (isReleased) return;
    isReleased = true;
    held.delete(once);
    try {
      release();
    } catch {
      // The others are released all the same.
    }
  };
  held.add(once);
  return once;
}
