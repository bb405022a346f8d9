// The one open line on which the computer tells what happens.
//
// A line that ends by itself is told to `recovery.lineEnded`, which opens the next one or looks for another road; a silent one
// is a reason to `recovery.request`.
import type { RequestBudget } from '../../../../lib/request-budget';

export interface Stream {
  /** Opens a line from the ledger's cursor on, in place of the present one. Settles with the first sign of life on it. */
  open(budget?: RequestBudget): Promise<void>;
  /** Whether the present line leads to the open session and has spoken since it was opened. */
  isHealthy(): boolean;
}
