// Runs in a page: saves checkpoints and prompts as the app does, until somebody pulls the plug.
import type { OutboxEntry } from '../../../src/features/control-plane/prompts/model/outbox-entry';
import { createOutboxStore } from '../../../src/features/control-plane/storage/outbox-store';
import { createSnapshotCheckpointStore } from '../../../src/features/control-plane/storage/snapshots/snapshot-checkpoint-store';
import { createSnapshotIO } from '../../../src/features/control-plane/storage/snapshots/snapshot-io';
import { clock } from '../../../src/platform/clock';
import { contentCache } from '../../../src/platform/content-cache';
import { savedStateContract } from '../../contracts/saved-state';

/** Given by whoever pulls it. */
declare function confirmSaved(what: 'checkpoint' | 'prompt', number: number): Promise<void>;

const OWNER = 'ann on pc1';
const FACTS = ['a', 'b', 'c'].map((key) => ({ domain: 'd', key }));
const MOST_PROMPTS = 40;

const snapshots = createSnapshotCheckpointStore({ io: createSnapshotIO(contentCache), clock, random: Math.random });
const outbox = createOutboxStore({ read: contentCache.readContentCache, write: contentCache.writeContentCache }, contentCache.takeTurn);
const prompt = (number: number): OutboxEntry => ({ sessionId: 's', clientRequestId: `p${number}`, text: 'x'.repeat(5000), ts: number });

/** Keeps the contract of saved state on the browser's own store and answers what went wrong. */
async function keepContract(): Promise<string[]> {
  const broken: string[] = [];
  for (const [promise, keep] of Object.entries(savedStateContract))
    await keep(() => contentCache).catch((error: unknown) => broken.push(`${promise}: ${String(error)}`));
  return broken;
}

/** Ever higher numbers: three facts of each checkpoint carry its own. */
async function saveForEver(): Promise<void> {
  await Promise.all([
    (async () => {
      for (let number = 1; ; number++) {
        await snapshots.commit(
          OWNER,
          FACTS.map((fact) => ({ ...fact, data: [number, 'x'.repeat(80_000)] })),
        );
        void confirmSaved('checkpoint', number);
      }
    })(),
    (async () => {
      for (let number = 1; ; number++) {
        await outbox.removeOutboxEntry(`p${number - MOST_PROMPTS}`);
        await outbox.saveOutboxEntry(prompt(number));
        void confirmSaved('prompt', number);
      }
    })(),
  ]);
}

/** What a start of the app finds: the number in each fact of the checkpoint, and in each prompt. */
async function readBack(): Promise<{ readonly checkpoint: readonly number[]; readonly prompts: readonly number[] }> {
  await snapshots.loadCheckpoint(OWNER);
  const found = await snapshots.loadCheckpointContents(OWNER, FACTS);
  const prompts = await outbox.loadOutbox();
  return {
    checkpoint: (found?.snapshots ?? []).map(({ data }) => (data as [number, string])[0]),
    prompts: prompts.map(({ ts }) => ts),
  };
}

export const savingPage = { keepContract, saveForEver, readBack };
Object.assign(globalThis, savingPage);
