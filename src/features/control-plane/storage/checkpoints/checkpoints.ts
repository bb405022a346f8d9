// What the phone keeps of the chosen computer for the next start, and the proofs that it still is what was read.
import type { Core } from '../../runtime/core';
import type { ReadCutContext } from '../model/read-cut';
import { createCheckpointRuntime, type CheckpointRuntime } from './checkpoint-runtime';

/** All that must stay the same for what was read to count as the present state; null while no events are applied. */
function captureReadCutContext({ calls, cacheOwner, domains, read }: Core): ReadCutContext | null {
  const owner = cacheOwner();
  const cursor = domains.mobileSync.cursor();
  if (owner === null || cursor === null) return null;
  const { consumer, scope } = cursor;
  const { boot, connectionGeneration: connection, resyncGeneration: resync } = consumer.status();
  return {
    owner,
    epoch: calls.readEpochs.currentReadEpoch().id,
    activeId: read().activeSessionId,
    consumer,
    connection,
    resync,
    boot,
    scope,
  };
}

export function createCheckpoints(core: Core): CheckpointRuntime {
  const { deps, clock, calls, cacheOwner, domains, read, resources, own } = core;
  const { sessions } = domains;
  const checkpoints = createCheckpointRuntime({
    store: deps.snapshots.displaySnapshots,
    clock,
    currentReadEpoch: calls.readEpochs.currentReadEpoch,
    captureReadCutContext: () => captureReadCutContext(core),
    protection: () => ({
      owner: cacheOwner(),
      activeSessionId: read().activeSessionId,
      sessions: sessions.protectionSessions(),
      windows: sessions.protectedWindows(),
    }),
  });
  resources.provide('reads', checkpoints.detachProofs);
  resources.provide('protection', () => () => {
    checkpoints.protectOwners([]);
    checkpoints.protectFacts();
  });
  own(checkpoints.dispose);
  return checkpoints;
}
