// The time limit and the cancellation of one piece of network work, shared by every step on its way.
//
// Expiry is decided on the monotonic clock alone, so a change of the system time neither shortens nor lengthens
// a budget. The wall deadline is reported and handed to children.
import { momentOf, type Clock, type Moment } from './clock';
import { abortError, codedError } from './coded-error';

/** The limit of a request or wait for which the caller names none. */
export const DEFAULT_REQUEST_TIMEOUT_MS = 5000;

const isBudgetError = (reason: unknown): reason is Error =>
  reason instanceof Error && (reason.message === 'request_timeout' || reason.message === 'request_aborted');

export class RequestBudget {
  readonly #clock: Clock;
  readonly #controller = new AbortController();
  readonly #stopped: Promise<never>;
  #fail!: (error: Error) => void;
  #error: Error | undefined;
  #end: Moment;
  #cancelTimer = () => undefined as void;
  #releases: (() => void)[] = [];

  /** `latest`: when it ends even if the limit would last longer. */
  constructor(clock: Clock, limitMs: number, owners: readonly (AbortSignal | null | undefined)[] = [], latest?: Moment) {
    const { wall, monotonic } = momentOf(clock);
    const limit = Math.max(1, limitMs);
    this.#clock = clock;
    this.#end =
      latest !== undefined && latest.monotonic <= monotonic + limit ? latest : { wall: wall + limit, monotonic: monotonic + limit };
    this.#stopped = new Promise((_, reject) => {
      this.#fail = reject;
    });
    // Counts as observed from the start: a budget that nobody awaits reports no unhandled failure.
    this.#stopped.catch(() => undefined);
    this.#startTimer();
    this.#releases.push(() => {
      this.#cancelTimer();
    });
    for (const owner of new Set(owners)) {
      if (owner === null || owner === undefined) continue;
      const leave = () => {
        this.#stop('request_aborted', owner.reason);
      };
      owner.addEventListener('abort', leave, { once: true });
      this.#releases.push(() => {
        owner.removeEventListener('abort', leave);
      });
      if (owner.aborted) leave();
    }
  }

  /** Wall time. */
  get deadline(): number {
    return this.#end.wall;
  }

  get monotonicDeadline(): number {
    return this.#end.monotonic;
  }

  get signal(): AbortSignal {
    return this.#controller.signal;
  }

  /** What stopped the budget; undefined while it is live. */
  get error(): Error | undefined {
    return this.#error;
  }

  get diagnostics() {
    const monotonicNow = this.#clock.monotonic();
    const remainingMs = Math.max(0, this.monotonicDeadline - monotonicNow);
    return {
      observedAt: this.#clock.wall(),
      deadlineAt: this.deadline,
      remainingMs,
      aborted: this.signal.aborted,
      expired: remainingMs === 0,
      clock: 'monotonic',
      monotonicObservedAt: monotonicNow,
      monotonicDeadlineAt: this.monotonicDeadline,
    } as const;
  }

  /** A narrower budget for one step: it ends with this one at the latest, and with the same error. */
  child(owners: readonly (AbortSignal | null | undefined)[] = [], limitMs = Infinity): RequestBudget {
    this.remaining();
    return new RequestBudget(this.#clock, limitMs, [this.signal, ...owners], this.#end);
  }

  /** The budget of one call within this work: the call's own limit, else the usual one. */
  ofCall(owners: readonly (AbortSignal | null | undefined)[], ownLimitMs = DEFAULT_REQUEST_TIMEOUT_MS): RequestBudget {
    return this.child(owners, ownLimitMs);
  }

  /** The milliseconds left, always more than 0; throws the budget's error when there are none. */
  remaining(): number {
    if (this.#error !== undefined) throw this.#error;
    const left = this.monotonicDeadline - this.#clock.monotonic();
    if (left > 0) return left;
    throw this.#stop('request_timeout');
  }

  /** The operation's result, or the budget's error when that comes first, even if only the timer was late. */
  async run<T>(operation: () => T | Promise<T>): Promise<T> {
    this.remaining();
    const result = await Promise.race([operation(), this.#stopped]);
    this.remaining();
    return result;
  }

  /** Ends the timer and the listening, not the budget. Every creator calls it when its work ends. */
  dispose(): void {
    for (const release of this.#releases.splice(0)) release();
  }

  /** Moves the end to `limitMs` from now, unless it is later already. */
  protected lengthen(limitMs: number): void {
    this.remaining();
    const { wall, monotonic } = momentOf(this.#clock);
    if (monotonic + limitMs <= this.#end.monotonic) return;
    this.#end = { wall: wall + limitMs, monotonic: monotonic + limitMs };
    this.#cancelTimer();
    // Empty once disposed.
    if (this.#releases.length > 0) this.#startTimer();
  }

  #startTimer(): void {
    const left = this.#end.monotonic - this.#clock.monotonic();
    if (!Number.isFinite(left)) return;
    this.#cancelTimer = this.#clock.schedule(
      () => {
        this.#stop('request_timeout');
      },
      Math.max(1, left),
    );
  }

  #stop(code: 'request_timeout' | 'request_aborted', reason?: unknown): Error {
    if (this.#error !== undefined) return this.#error;
    const error = isBudgetError(reason) ? reason : code === 'request_timeout' ? codedError(code) : abortError(code);
    if (error.message === 'request_aborted') error.name = 'AbortError';
    this.#error = error;
    this.#fail(error);
    this.#controller.abort(error);
    return error;
  }
}

const budgets = new WeakMap<object, RequestBudget>();

/** A copy of a configuration that carries a budget; plain copies of it do not. */
export function bindRequestBudget<Config extends object>(config: Config, budget: RequestBudget): Config {
  const bound = { ...config };
  budgets.set(bound, budget);
  return bound;
}

export function getRequestBudget(config: object): RequestBudget | undefined {
  return budgets.get(config);
}
