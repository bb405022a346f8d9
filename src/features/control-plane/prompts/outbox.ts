// The prompts that the computer has not confirmed: saved first, released last.
import type { Core } from '../runtime/core';
import type { OutboxEntry } from './model/outbox-entry';

export interface Outbox {
  entries(): Promise<readonly OutboxEntry[]>;
  /** The computer has it. Settles an unconfirmed first message too. */
  release(clientRequestId: string): Promise<void>;
}

export function createOutbox({ deps: { storage } }: Core): Outbox {
  return { entries: storage.loadOutbox, release: storage.removeOutboxEntry };
}
