import type { Clock, Moment } from '../../../../lib/clock';
import { abortError } from '../../../../lib/coded-error';
import { RequestBudget } from '../../../../lib/request-budget';

interface BudgetOwner {
  readonly clock: Clock;
  /** Aborts with the runtime. */
  readonly signal: AbortSignal;
  /** Has the release run with everything else that the link owns. The result runs it early. */
  readonly trackLease: (release: () => void) => () => void;
}

/** A budget that ends with the link it was made for: when the link moves to another owner, what still runs on it is aborted. */
export class OwnedRequestBudget extends RequestBudget {
  readonly #release: () => void;
  #isComplete = false;

  constructor(
    { clock, signal, trackLease }: BudgetOwner,
    limitMs: number,
    owners: readonly (AbortSignal | null | undefined)[] = [],
    deadline?: Moment,
  ) {
    const link = new AbortController();
    super(clock, limitMs, [...owners, signal, link.signal], deadline);
    this.#release = trackLease(() => {
      if (!this.#isComplete) link.abort(abortError('request_aborted'));
      super.dispose();
    });
  }

  override dispose(): void {
    this.#isComplete = true;
    this.#release();
  }
}
