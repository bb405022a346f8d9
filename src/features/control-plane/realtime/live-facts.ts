// What events change of the saved facts. They are written together, at most once a second, as they then are.
import { codedError } from '../../../../lib/coded-error';
import { isText } from '../../../../lib/json';
import type { Core } from '../runtime/core';
import type { Ask } from '../runtime/services';
import { rowsToKeep } from '../sessions/model/saved-list';
import { displayOf } from '../sessions/model/state/workspace-state';
import { CHECKPOINT_SELECTIONS } from '../storage/model/checkpoint-selections';
import type { SnapshotChange } from '../storage/model/snapshot-change';
import type { CheckpointCursor } from '../storage/model/snapshot-format';
import type { EventFrame, FrameIdentity } from './model/event-sink';
import { savedSession } from './session-copies';

const { sessionsList, liveAux, unopened } = CHECKPOINT_SELECTIONS;

/** Everything up to `upTo` is part of it. `sessionId`: whose copy is due. */
export function liveFacts(
  core: Core,
  { checkpoints }: Ask<'checkpoints'>,
  upTo: CheckpointCursor,
  sessionId = core.read().activeSessionId,
): readonly SnapshotChange[] {
  const state = core.read();
  const { pendingPermissionsByConversation: permissions, pendingQuestionsByConversation: questions } = state;
  const { boot, scope, seq } = upTo;
  return [
    ...(sessionId === null ? [] : savedSession(core, sessionId)),
    core.domains.workspace.snapshotUpdate(state),
    { ...sessionsList, data: rowsToKeep(state) },
    ...checkpoints.factUpdates(),
    { ...unopened, data: { dirty: true, boot, scope, throughSeq: seq }, durable: true },
    { ...liveAux, data: { permissions, questions, workspace: displayOf(state) }, durable: true },
  ];
}

export function createFactKeeper(core: Core, ask: Ask<'checkpoints'>, sessionToCopy: () => string | null) {
  const { cacheOwner, eventScope } = core;

  return async ({ data: { type, sessionId } }: EventFrame, { boot, seq = 0, scope, isWanted }: FrameIdentity): Promise<void> => {
    const owner = cacheOwner();
    if (owner === null || boot === null) throw codedError('checkpoint_owner_missing');
    const { checkpoints } = ask;
    if (isText(sessionId)) checkpoints.noteDirty(sessionId, { boot, seq, cause: String(type) });
    checkpoints.capDirtyFacts();
    await checkpoints.enqueue({
      owner,
      key: `live-facts:${boot}`,
      order: seq,
      current: () => isWanted() && cacheOwner() === owner && eventScope() === scope && checkpoints.appliedBoot() === boot,
      capture() {
        checkpoints.protectFacts();
        return { updates: liveFacts(core, ask, { boot, scope, seq }, sessionToCopy()) };
      },
    });
  };
}
