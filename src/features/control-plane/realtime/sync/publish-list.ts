// Shows a list of sessions as of a cut: the rows, what the sessions do and ask, their models, and the workspaces.
import { requireCommitted } from '../../../../../lib/transition';
import { isNextOfSeries } from '../../prompts/model/question-multi-drive';
import { normalizePendingQuestion } from '../../prompts/model/read-pending-request';
import type { Core } from '../../runtime/core';
import type { Ask } from '../../runtime/services';
import { normalizeSessionList, takeAsked } from '../../sessions/model/list-plan';
import { readWorkspaceDisplay } from '../../sessions/model/workspace-display';
import { takeListAtCut } from '../model/list-at-cut';
import type { CachedList } from '../model/sync-cache/apply-list-reply';
import type { CutReads } from './cut-reads';

export function createMobileAuxBindings(core: Core, ask: Ask<'bootstrap', 'answers'>) {
  const { cacheOwner, clock, computerNow, domains, eventScope, read, submit } = core;
  const { conversations, interaction, sessions, workspace } = domains;

  return async ({ bootstrap, job, gone }: CutReads, { sessions: rows, aux, nextCursor }: CachedList): Promise<void> => {
    const { boot, scope, seq } = bootstrap.sync.readCut;
    const entries = normalizeSessionList({ sessions: rows });
    const hasMoved = (id: string) => sessions.appliedSequence(id) > seq;
    const { pendingPermissionsByConversation, pendingQuestionsByConversation, runtimeConfig, lastSessionId, goneSessionIds } = read();
    const isOpen = (id: string) => id === lastSessionId && !gone.has(id);
    const known = [aux.statuses, pendingPermissionsByConversation, pendingQuestionsByConversation].flatMap(Object.keys);
    const asking = new Set(known.filter((id) => !hasMoved(id)));
    // What the user goes on answering does not come back.
    const questions = aux.questions.filter((record) => {
      const question = normalizePendingQuestion(record);
      if (question === null) return false;
      const isNext = isNextOfSeries(interaction.series(), question);
      // The event that asks it may have been missed.
      if (isNext) ask.later.answers.answerNext(question.sessionID, question);
      return !isNext;
    });

    const owner = cacheOwner();
    const display = readWorkspaceDisplay(aux.workspace);
    const since = ask.bootstrap.workspacesBefore(bootstrap);
    const result = await submit([
      conversations.update(
        takeListAtCut(
          entries,
          { statuses: aux.statuses, config: runtimeConfig, at: computerNow() },
          { hasMoved, isOpen, isGone: (id) => goneSessionIds.has(id) },
          nextCursor !== undefined,
        ),
        job.isCurrent,
      ),
      interaction.update(
        takeAsked(asking, { permissions: aux.permissions, questions }, (id) => interaction.isQuestionGuarded(id, clock.wall())),
        job.isCurrent,
      ),
      sessions.installMetadata(entries, { owner, streamScope: eventScope(), readScope: scope, boot, seq }, job.isCurrent),
      ...(display === null ? [] : [workspace.display(() => display, { since, source: { boot, seq } }, job.isCurrent)]),
    ]);
    requireCommitted(result, 'stale_read_cancelled');
  };
}
