// Brings list, open session and questions to one cut: shown together, written together.
import type { RequestBudget } from '../../../../lib/request-budget';

export interface Sync {
  /** Answers whether something was published. */
  run(options?: { readonly force?: boolean; readonly budget?: RequestBudget }): Promise<boolean>;
  isRunning(): boolean;
  loadMoreConversations(): Promise<void>;
}
