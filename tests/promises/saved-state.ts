// What must be true of saved state wherever the app ends or its storage fails: a reader finds the old checkpoint or the new
// one, never a mixture, and every prompt that was reported as saved.
import { equal, ok } from 'node:assert/strict';
import { createManualClock } from '../../lib/manual-clock';
import { createSeededRandom } from '../../lib/random';
import type { OutboxEntry } from '../../src/features/control-plane/prompts/model/outbox-entry';
import type { SnapshotChange } from '../../src/features/control-plane/storage/model/snapshot-change';
import { SNAPSHOT_LIMITS } from '../../src/features/control-plane/storage/model/snapshot-format';
import { createOutboxStore } from '../../src/features/control-plane/storage/outbox-store';
import { createSnapshotCheckpointStore } from '../../src/features/control-plane/storage/snapshots/snapshot-checkpoint-store';
import { createSnapshotIO } from '../../src/features/control-plane/storage/snapshots/snapshot-io';
import { createMemoryContentCache } from '../../src/platform/content-cache/memory';
import { createStorageProcess, type StorageProcess } from '../../src/platform/storage-faults';
import { createDice } from '../dice';

const OWNERS = ['ann on pc1', 'ann on pc2'];
/** Small enough that facts are given up for room all the time, and manifests are written in both ways. */
const limits = { ...SNAPSHOT_LIMITS, entries: 6, bytes: 1500, changes: 3 };

/** One commit and one change of the outbox, begun together. */
interface Step {
  readonly number: number;
  readonly owner: string;
  readonly changes: readonly SnapshotChange[];
  readonly save: string;
  readonly remove: string;
}

export function planSteps(seed: number, count: number): readonly Step[] {
  const { random, pick } = createDice(seed);
  return Array.from({ length: count }, (_, number) => {
    const keys = ['a', 'b', 'c', 'd', 'e'].filter(() => random() < 0.5);
    const changes = keys.map((key): SnapshotChange => {
      if (random() < 0.2) return { domain: 'd', key, remove: true };
      // Facts of one commit carry its number, so that a mixture shows.
      return { domain: 'd', key, data: [number, 'x'.repeat(random() * 100)], durable: random() < 0.2 };
    });
    return { number, owner: pick(OWNERS), changes, save: `prompt${number}`, remove: `prompt${Math.floor(random() * number) - 1}` };
  });
}

/** An app over the given texts, as it is after a start. */
function start(texts: Map<string, string>, seed: number, process = createStorageProcess()) {
  const cache = createMemoryContentCache(texts, process);
  let now = 1e12;
  const clock = { ...createManualClock(), wall: () => ++now };
  const io = createSnapshotIO(cache);
  return {
    snapshots: createSnapshotCheckpointStore({ io, clock, random: createSeededRandom(seed), limits }),
    outbox: createOutboxStore({ read: cache.readContentCache, write: cache.writeContentCache }, cache.takeTurn),
  };
}

interface Fact {
  readonly data: string;
  readonly durable: boolean;
}
type Facts = ReadonlyMap<string, Fact>;

interface State {
  readonly checkpoints: ReadonlyMap<string, Facts>;
  readonly prompts: ReadonlySet<string>;
}

/** What the next start of the app finds. It fails when anything is damaged. */
async function readState(texts: Map<string, string>): Promise<State> {
  const { snapshots, outbox } = start(texts, 0);
  const checkpoints = new Map<string, Facts>();
  for (const owner of OWNERS) {
    const entries = Object.values((await snapshots.loadCheckpoint(owner))?.entries ?? {});
    const found = await snapshots.loadCheckpointContents(owner, entries);
    const durable = new Map(entries.map((entry) => [entry.key, entry.durable]));
    const facts = found?.snapshots.map(
      ({ key, data }) => [key, { data: JSON.stringify(data), durable: durable.get(key) === true }] as const,
    );
    checkpoints.set(owner, new Map(facts));
  }
  return { checkpoints, prompts: new Set((await outbox.loadOutbox()).map(({ clientRequestId }) => clientRequestId)) };
}

/** What a commit makes of a checkpoint, and which facts of it must be there: all that it wrote. */
function apply(before: Facts, changes: readonly SnapshotChange[]): { readonly facts: Facts; readonly needed: ReadonlySet<string> } {
  const facts = new Map(before);
  const needed = new Set<string>();
  for (const change of changes) {
    if ('remove' in change) facts.delete(change.key);
    else {
      facts.set(change.key, {
        data: JSON.stringify(change.data),
        durable: change.durable === true || before.get(change.key)?.durable === true,
      });
      needed.add(change.key);
    }
  }
  return { facts, needed };
}

/** Whether the found facts are the expected ones, less some that could be given up for room. */
function isLeftOf(found: Facts, { facts, needed }: ReturnType<typeof apply>): boolean {
  const isKnown = Array.from(found).every(([key, { data, durable }]) => {
    const fact = facts.get(key);
    return fact?.data === data && fact.durable === durable;
  });
  return isKnown && Array.from(needed).every((key) => found.has(key));
}

const prompt = (id: string): OutboxEntry => ({ sessionId: 's', clientRequestId: id, text: id, ts: 1 });
const isDone = (result: PromiseSettledResult<unknown> | undefined) => result?.status === 'fulfilled';

/** Plays the steps until they end or the process does. Everything is checked after each step. */
export async function playSteps(steps: readonly Step[], seed: number, process: StorageProcess): Promise<void> {
  const texts = new Map<string, string>();
  const { snapshots, outbox } = start(texts, seed, process);
  let before = await readState(texts);
  for (const step of steps) {
    let results: readonly PromiseSettledResult<unknown>[] | undefined;
    const work = [
      snapshots.commit(step.owner, step.changes),
      outbox.saveOutboxEntry(prompt(step.save)),
      outbox.removeOutboxEntry(step.remove),
    ];
    void Promise.allSettled(work).then((settled) => {
      results = settled;
    });
    while (results === undefined && !process.ended) await new Promise(setImmediate);
    const after = await readState(texts);
    checkStep(before, step, after, results ?? []);
    before = after;
    if (process.ended) break;
  }
  await checkRecovery(texts, seed + 1);
}

function checkStep(before: State, step: Step, after: State, [committed, saved, removed]: readonly PromiseSettledResult<unknown>[]): void {
  for (const [owner, found] of after.checkpoints) {
    const old = before.checkpoints.get(owner) ?? new Map<string, Fact>();
    const isNew = owner === step.owner && isLeftOf(found, apply(old, step.changes));
    const isOld = isLeftOf(found, apply(old, []));
    ok(isNew || (isOld && !(owner === step.owner && isDone(committed))), `${owner} shows neither the old checkpoint nor the new one`);
  }
  // What is durable goes after all else: nothing is left then but what this commit has written. One that is broken off may have
  // made room with others already.
  const hasLost = [...before.checkpoints].some(([owner, old]) => {
    const changed = owner === step.owner ? new Set(step.changes.map(({ key }) => key)) : new Set<string>();
    return [...old].some(([key, { durable }]) => durable && !changed.has(key) && after.checkpoints.get(owner)?.has(key) !== true);
  });
  const isSpared = ([, { durable, data }]: [string, Fact]) => !durable && !data.startsWith(`[${step.number},`);
  ok(
    !isDone(committed) || !hasLost || ![...after.checkpoints.values()].some((facts) => [...facts].some(isSpared)),
    'a durable fact went before another',
  );
  for (const id of before.prompts) ok(after.prompts.has(id) || id === step.remove, `${id} was saved and is lost`);
  for (const id of after.prompts) ok(before.prompts.has(id) || id === step.save, `${id} was never saved`);
  if (isDone(saved)) ok(after.prompts.has(step.save), `${step.save} was reported as saved`);
  if (isDone(removed)) ok(!after.prompts.has(step.remove), `${step.remove} was reported as removed`);
}

/** The next start goes on as if nothing had happened, and leaves no fact behind that nobody names. */
async function checkRecovery(texts: Map<string, string>, seed: number): Promise<void> {
  const { snapshots } = start(texts, seed);
  const named = new Set<string>();
  for (const owner of OWNERS) {
    const removals = ['a', 'b', 'c', 'd', 'e'].map((key): SnapshotChange => ({ domain: 'd', key, remove: true }));
    const { entries } = await snapshots.commit(owner, [...removals, { domain: 'd', key: 'after', data: seed }]);
    for (const { storageKey } of Object.values(entries)) named.add(storageKey);
  }
  await snapshots.settledCleanup();
  const facts = Array.from(texts.keys()).filter((key) => key.startsWith('orvo.mobile.snapshot.v1.'));
  equal(facts.filter((key) => !named.has(key)).length, 0, 'a fact that nobody names stays in storage');
}
