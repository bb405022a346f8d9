// Opens sessions and keeps list and pages up to date: saved copies first.

export interface RefreshOptions {
  /** A list that was read a moment ago is left as it is. */
  readonly respectTtl?: boolean;
  readonly silent?: boolean;
}

export interface Conversations {
  /** Null leaves the open one. Quietly: what is saved, without a read or a line of its own. */
  open(sessionId: string | null, quiet?: boolean): Promise<void>;
  /** What the phone has saved of list and workspace, before anybody is asked. */
  restore(): Promise<void>;
  /** Reads one session soon, because what is known of it is incomplete. */
  readAgain(sessionId: string): void;
  refreshConversations(options?: RefreshOptions): Promise<boolean>;
  refreshConversation(sessionId: string, options?: RefreshOptions): Promise<boolean>;
  loadOlderMessages(sessionId: string): Promise<boolean>;
  primeSessionFromCache(sessionId: string): Promise<boolean>;
}
