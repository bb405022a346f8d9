// What a cloud must answer so that people can talk to it without a computer.
import type { SessionTarget } from '../core/session-target';
import type { CloudChatReceipt } from './model/record';

export interface CloudChatScope {
  readonly target: SessionTarget;
  readonly token: string;
  readonly signal: AbortSignal;
}

export interface CloudChatClient {
  /** The id of the account's place in the cloud. */
  discover(token: string, signal: AbortSignal): Promise<string>;
  /** Answers where a new chat begins to be read. */
  create(scope: CloudChatScope, sessionId: string): Promise<string>;
  /** Hands over what came after the cursor, in one or several pieces, each with the cursor behind it. */
  read(scope: CloudChatScope, cursor: string, merge: (events: unknown, cursor: unknown) => Promise<unknown>): Promise<unknown>;
  /** What has become of a prompt; nothing when the cloud does not know it. */
  lookup(scope: CloudChatScope, promptId: string): Promise<CloudChatReceipt | null | undefined>;
  send(scope: CloudChatScope, promptId: string, text: string): Promise<CloudChatReceipt>;
  cancel(scope: CloudChatScope, promptId: string): Promise<CloudChatReceipt>;
}

/** The cloud that this build talks to. There is none. */
export const configuredCloudChat: CloudChatClient | null = null;
