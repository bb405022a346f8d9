// What the phone keeps of the chosen computer for the next start. Facts are named by the computer's owner key.
import { messageOf } from '../../../../../lib/coded-error';
import type { Core } from '../../runtime/core';
import { controlFactProtection } from '../model/checkpoint-selections';
import type { SnapshotChange, SnapshotCommitOptions } from '../model/snapshot-change';
import { controlSnapshotOwner, type SnapshotManifest, type SnapshotSelection } from '../model/snapshot-format';
import type { SnapshotCheckpointStore } from '../snapshots/snapshot-checkpoint-store';
import { createCheckpointCoalescer, type CheckpointCoalescer } from './checkpoint-coalescer';
import { createEventFacts, type EventFacts } from './event-facts';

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

export function createCheckpointRuntime({ deps, clock, cacheOwner, domains, log, read, resources, own }: Core): Checkpoints {
  const store = deps.snapshots;
  const facts = store.protect();
  let last: SnapshotManifest | undefined;
  let hasLost = false;

  const commit: Checkpoints['commit'] = async (owner, changes, options) => {
    try {
      // All of it is a copy of what the computer has.
      last = await store.commit(controlSnapshotOwner(owner), changes, { ...options, mends: true });
    } catch (error) {
      if (!hasLost) log('probe', `同步数据未落盘：${messageOf(error)}`, false);
      hasLost = true;
      throw error;
    }
    if (options?.cursor) hasLost = false;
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
    save: (owner, { domain, key }, data) => store.save(controlSnapshotOwner(owner), domain, key, data),
    commit,
    enqueue: coalescer.enqueue,
    flush: coalescer.flush,
    lastCommit: () => last,
    hasLost: () => hasLost,
    settle: (owner) => store.settledOwner(controlSnapshotOwner(owner)),
    protectFacts,
  };
}
