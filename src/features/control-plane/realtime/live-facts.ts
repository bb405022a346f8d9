// What events change of the saved facts. They are written together, at most once a second, as they then are.
import type { Core } from '../runtime/core';
import type { Ask } from '../runtime/services';
import { cachedSession } from '../sessions/model/saved-page';
import { entryOf } from '../../../../lib/records';
import { codedError } from '../../../../lib/coded-error';
import { isText } from '../../../../lib/json';
import { CHECKPOINT_SELECTIONS, sessionSelection } from '../storage/model/checkpoint-selections';
import type { SnapshotChange } from '../storage/model/snapshot-change';
import type { SnapshotCursor } from '../storage/model/snapshot-format';
import type { EventFrame, FrameIdentity } from './model/event-sink';

const { sessionsList, liveAux, unopened } = CHECKPOINT_SELECTIONS;

/** The copy of a session for the next start. One that is too large to be kept does not keep the others from being written. */
export function savedSession({ domains, read, cacheOwner }: Core, id: string): readonly SnapshotChange[] {
  const projection = domains.sessions.readProjection(id);
  if (projection === undefined) return [];
  const { sessionModelById, sessionThinkingById } = read();
  const settings = { model: entryOf(sessionModelById, id), thinkingLevel: entryOf(sessionThinkingById, id) };
  return [{ ...sessionSelection(id, cacheOwner()), data: cachedSession(projection, settings), dispensable: true }];
}

/** Everything up to `upTo` is part of it. */
export function liveFacts(core: Core, { checkpoints }: Ask<'checkpoints'>, upTo: SnapshotCursor): readonly SnapshotChange[] {
  const state = core.read();
  const {
    conversations,
    activeSessionId,
    pendingPermissionsByConversation: permissions,
    pendingQuestionsByConversation: questions,
  } = state;
  const { boot, scope, seq } = upTo;
  return [
    ...(activeSessionId === null ? [] : savedSession(core, activeSessionId)),
    core.domains.workspace.savedDisplay(state),
    { ...sessionsList, data: conversations },
    ...checkpoints.factUpdates(),
    { ...unopened, data: { dirty: true, boot, scope, throughSeq: seq }, durable: true },
    { ...liveAux, data: { permissions, questions }, durable: true },
  ];
}

export function createFactKeeper(core: Core, ask: Ask<'checkpoints'>) {
  const { cacheOwner, domains, eventScope } = core;

  return async ({ data: { type, sessionId } }: EventFrame, { boot, seq = 0, scope, signal }: FrameIdentity): Promise<void> => {
    const owner = cacheOwner();
    if (owner === null || boot === null) throw codedError('checkpoint_owner_missing');
    const { checkpoints } = ask;
    if (isText(sessionId)) {
      domains.sessions.noteAppliedSequence(sessionId, seq);
      checkpoints.noteDirty(sessionId, { boot, seq, cause: String(type) });
    }
    checkpoints.capDirtyFacts();
    await checkpoints.enqueue({
      owner,
      key: `live-facts:${boot}`,
      order: seq,
      current: () => !signal.aborted && cacheOwner() === owner && eventScope() === scope && checkpoints.appliedBoot() === boot,
      capture() {
        checkpoints.protectFacts();
        return { updates: liveFacts(core, ask, { boot, scope, seq }) };
      },
    });
  };
}
