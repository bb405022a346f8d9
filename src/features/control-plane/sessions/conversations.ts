// Opens sessions and keeps list and pages up to date: saved copies first.
import type { RequestBudget } from '../../../../lib/request-budget';

export interface RefreshOptions {
  /** A list that was read a moment ago is left as it is. */
  readonly respectTtl?: boolean;
  readonly budget?: RequestBudget;
}

export interface Conversations {
  /** Null leaves the open one. Quietly: what is saved, without a read or a line of its own. */
  open(sessionId: string | null, quiet?: boolean): Promise<void>;
  /** What the phone has saved of the list, before anybody is asked. */
  restore(): Promise<void>;
  /** Reads the open session again. "gap": what is known of it is incomplete. "settled": its last words may still come. */
  readAgain(sessionId: string, why?: 'gap' | 'settled'): void;
  /** The user has chosen another workspace. */
  workspaceSelected(): Promise<void>;
  refreshConversations(options?: RefreshOptions): Promise<boolean>;
  refreshConversation(sessionId: string, budget?: RequestBudget): Promise<boolean>;
  /** Answers whether there are even older ones. */
  loadOlderMessages(sessionId: string): Promise<boolean>;
  primeSessionFromCache(sessionId: string): Promise<boolean>;
}
