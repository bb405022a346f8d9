import { RequestBudget } from '../../../../lib/request-budget';

/** The time of one question to the computer. Its calls share it, and one that names a longer time of its own gets that. */
export class QuestionBudget extends RequestBudget {
  override ofCall(owners: readonly (AbortSignal | null | undefined)[], ownLimitMs?: number): RequestBudget {
    if (ownLimitMs !== undefined) this.lengthen(ownLimitMs);
    return this.child(owners, ownLimitMs);
  }
}
