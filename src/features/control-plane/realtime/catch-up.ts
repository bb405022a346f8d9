// Brings the app in step with the computer: after a new road, and when the ledger has a hole.
import type { RequestBudget } from '../../../../lib/request-budget';
import type { MobileBootstrap } from '../../../../shared/agent-contract/mobile-sync/bootstrap';
import type { ResyncRequest } from './model/resync';

export interface CatchUp {
  /**
   * `bootstrap`: that which has proven the road; null when the computer has none. The same start is joined. What has failed
   * without a budget is told to `recovery.lookAgain`.
   */
  start(options?: { readonly bootstrap?: MobileBootstrap | null | undefined; readonly budget?: RequestBudget }): Promise<void>;
  mend(request: ResyncRequest): Promise<void>;
}
