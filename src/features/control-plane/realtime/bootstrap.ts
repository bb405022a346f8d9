// The computer's table of contents: the version of everything that the phone keeps, and a cut through its events.
import type { RequestBudget } from '../../../../lib/request-budget';
import type { MobileBootstrap } from '../../../../shared/agent-contract/mobile-sync/bootstrap';

export interface Bootstrap {
  /** Null when the computer is too old to have one. */
  read(options?: { readonly force?: boolean; readonly budget?: RequestBudget }): Promise<MobileBootstrap | null>;
  /** The last one, while the reads that it belongs to are the present ones. */
  held(): MobileBootstrap | null;
  invalidate(): void;
}
