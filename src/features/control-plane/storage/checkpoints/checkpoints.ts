// What the phone keeps of the chosen computer for the next start. Facts are named by the computer's owner key.
import { messageOf } from '../../../../../lib/coded-error';
import type { Core } from '../../runtime/core';
import { controlFactProtection } from '../model/checkpoint-selections';
import type { SnapshotChange, SnapshotCommitOptions } from '../model/snapshot-change';
import { controlSnapshotOwner, type SnapshotManifest, type SnapshotSelection } from '../model/snapshot-format';
import type { SnapshotCheckpointStore } from '../snapshots/snapshot-checkpoint-store';
import { createCheckpointCoalescer, type CheckpointCoalescer } from './checkpoint-coalescer';
import { createEventFacts, type EventFacts } from './event-facts';
import { checkpointTexts } from './texts';

export interface Checkpoints extends EventFacts, Pick<CheckpointCoalescer<SnapshotManifest>, 'enqueue' | 'flush'> {
  /** Undefined when there is none. */
  load(owner: string, fact: SnapshotSelection): Promise<unknown>;
  /** All that is wanted and exists, with the cursor; null before the first commit. */
  readonly loadAll: SnapshotCheckpointStore['loadCheckpointContents'];
  save(owner: string, fact: SnapshotSelection, data: unknown): Promise<unknown>;
  commit(owner: string, changes: readonly SnapshotChange[], options?: SnapshotCommitOptions): Promise<SnapshotManifest>;
  /** The last commit, as it is on disk. */
  lastCommit(): SnapshotManifest | undefined;
  /** Something could not be written. Until a commit with a cursor has all of it again, the disk knows less than its cursor says. */
  hasLost(): boolean;
  /** Settles when nothing of the owner is on its way to disk. */
  settle(owner: string): Promise<void>;
  /** The lists, the open session and those in which something goes on are not given up for room. */
  protectFacts(): void;
}

/** Trouble that is over by then says nothing of the phone. */
const LASTING_MS = 10_000;

export function createCheckpointRuntime({ deps, clock, cacheOwner, domains, log, read, resources, own }: Core): Checkpoints {
  const store = deps.snapshots;
  const facts = store.protect();
  let last: SnapshotManifest | undefined;
  let lostSince: number | undefined;
  let isTold = false;

  /** Whoever follows the events tries again and again, so it heals as soon as there is room. */
  const noteLoss = (error: unknown) => {
    const now = clock.monotonic();
    if (lostSince === undefined) log('probe', `同步数据未落盘：${messageOf(error)}`, false);
    lostSince ??= now;
    if (isTold || now - lostSince < LASTING_MS) return;
    isTold = true;
    deps.platform.showDialog(checkpointTexts.notKept);
  };

  const commit: Checkpoints['commit'] = async (owner, changes, options) => {
    try {
      // All of it is a copy of what the computer has.
      last = await store.commit(controlSnapshotOwner(owner), changes, { ...options, isCopy: true });
    } catch (error) {
      noteLoss(error);
      throw error;
    }
    if (options?.cursor) lostSince = undefined;
    return last;
  };
  const coalescer = createCheckpointCoalescer({ clock, commit });

  own(() => {
    coalescer.dispose();
    facts.release();
  });
  const protectFacts = () => {
    const { sessionsInUse, protectedWindows } = domains.sessions;
    facts.replace(controlFactProtection(cacheOwner(), sessionsInUse(read().activeSessionId), protectedWindows()));
  };
  resources.provide('protection', () => protectFacts);

  return {
    ...createEventFacts(),
    load: async (owner, { domain, key }) => (await store.load(controlSnapshotOwner(owner), domain, key))?.data,
    loadAll: (owner, ...wanted) => store.loadCheckpointContents(controlSnapshotOwner(owner), ...wanted),
    save: (owner, fact, data) => commit(owner, [{ ...fact, data }]),
    commit,
    enqueue: coalescer.enqueue,
    flush: coalescer.flush,
    lastCommit: () => last,
    hasLost: () => lostSince !== undefined,
    settle: (owner) => store.settledOwner(controlSnapshotOwner(owner)),
    protectFacts,
  };
}
