// The prompts that the computer has not yet confirmed. What was reported as saved is there after any end of the app.
//
// One change at a time: each reads the list as it is then, and writes it whole or not at all.
import { abortError } from '../../../../lib/coded-error';
import { sha256HexOfText } from '../../../../lib/sha256';
import type { ContentCache } from '../../../platform/content-cache/port';
import type { OutboxScope } from '../core/owner-keys';
import { acknowledge, addEntry, bindSession, disown, requireEntry, dropEntry } from '../prompts/model/outbox-changes';
import type { Outbox } from '../prompts/model/outbox-changes';
import { decodeOutbox } from '../prompts/model/outbox-entry';
import type { OutboxEntry } from '../prompts/model/outbox-entry';
import { OUTBOX_ASIDE, OUTBOX_KEY } from './content-cache-store';
import type { RawKeys } from './content-cache-store';

export type OutboxStore = ReturnType<typeof createOutboxStore>;

export function createOutboxStore(store: Pick<RawKeys, 'read' | 'write'>, takeTurn: ContentCache['takeTurn']) {
  const read = async (): Promise<Outbox> => {
    const text = await store.read(OUTBOX_KEY);
    return text === null ? [] : decodeOutbox(text);
  };

  const change = (decide: (outbox: Outbox) => Outbox, signal?: AbortSignal) =>
    takeTurn(OUTBOX_KEY, async () => {
      checkSignal(signal);
      const outbox = await read();
      const next = decide(outbox);
      if (next === outbox) return next;
      checkSignal(signal);
      await store.write(OUTBOX_KEY, JSON.stringify(next));
      return next;
    });

  return {
    /** Sees every change that was asked for before. */
    loadOutbox: () => takeTurn(OUTBOX_KEY, read),

    /** Saving the same prompt again is accepted and changes nothing. */
    async saveOutboxEntry(entry: OutboxEntry): Promise<void> {
      const sound = decodeOutbox(JSON.stringify([entry]));
      await change((outbox) => sound.reduce(addEntry, outbox));
    },

    /** A cancellation after the write leaves the session bound. */
    async bindOutboxCreatedSession(clientRequestId: string, sessionId: string, scope: OutboxScope, signal?: AbortSignal) {
      const outbox = await change((current) => bindSession(current, clientRequestId, sessionId, scope), signal);
      checkSignal(signal);
      return requireEntry(outbox, clientRequestId, 'outbox_creation_missing');
    },

    /** `answeredBy`: the run of the computer's program that says so. */
    async recordOutboxAcknowledgement(clientRequestId: string, ack: unknown, signal?: AbortSignal, answeredBy?: string): Promise<void> {
      await change((outbox) => acknowledge(outbox, clientRequestId, ack, answeredBy), signal);
    },

    async disownOutboxEntry(clientRequestId: string): Promise<void> {
      await change((outbox) => disown(outbox, clientRequestId));
    },

    async removeOutboxEntry(clientRequestId: string): Promise<void> {
      await change((outbox) => dropEntry(outbox, clientRequestId));
    },

    /** Reads once more. A list that is there and makes no sense is put aside as it is, and a new one begins. */
    mendOutbox: (): Promise<void> =>
      takeTurn(OUTBOX_KEY, async () => {
        const text = (await store.read(OUTBOX_KEY)) ?? '[]';
        try {
          decodeOutbox(text);
        } catch {
          await store.write(`${OUTBOX_ASIDE}${sha256HexOfText(text)}`, text);
          await store.write(OUTBOX_KEY, '[]');
        }
      }),
  };
}

function checkSignal(signal: AbortSignal | undefined): void {
  if (signal?.aborted === true) throw abortError('intent_scope_cancelled');
}
