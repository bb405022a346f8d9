// The user's sessions: their list, the pages of each, and what becomes of one that is opened, renamed or deleted.
import { codedError } from '../../../../lib/coded-error';
import { fieldsOf, isText } from '../../../../lib/json';
import type { RequestBudget } from '../../../../lib/request-budget';
import { isRefusal } from '../../../../lib/write-or-find';
import { sessionDraft } from '../prompts/model/session-draft';
import type { Core } from '../runtime/core';
import type { Ask } from '../runtime/services';
import { createIsMissing } from './is-missing';
import { createListReads } from './list-reads';
import { createOlderPages } from './older-pages';
import { createOpenSession } from './open-session';
import { createPageReads } from './page-reads';
import { createReadAgain } from './read-again';
import { createReadReport } from './report-read';
import { createSavedSessions } from './saved-sessions';

export interface RefreshOptions {
  /** A list that was read a moment ago is left as it is. */
  readonly respectTtl?: boolean;
  /** Nobody waits for it, so nobody hears of a failure. */
  readonly isQuiet?: boolean;
  readonly budget?: RequestBudget;
}

export function createConversations(
  core: Core,
  ask: Ask<'link' | 'computer' | 'deletions' | 'workHistory' | 'sync' | 'workspaces' | 'checkpoints', 'catchUp' | 'reach'>,
) {
  const report = createReadReport(core);
  const saved = createSavedSessions(core, ask);
  const { persistList, ...lists } = createListReads(core, ask, report);
  const again = createReadAgain(core, ask, (id) => refreshConversation(id));
  const older = createOlderPages(core, ask, saved, (id) => {
    again.noteRead(id, false);
  });
  const isMissing = createIsMissing(core, ask);
  const refreshConversation = createPageReads(core, ask, {
    saved,
    isMissing,
    persistList,
    report,
    onRead: again.noteRead,
    onPages: again.scheduleEmptyProjectionRetry,
  });
  /** Nobody could go on writing it. Its files go at the next start. */
  const forgetDraft = async ({ ownerKey, key }: NonNullable<ReturnType<typeof sessionDraft>>) => {
    const draft = await core.deps.drafts.loadComposerDraft(ownerKey, key);
    if (draft !== null) await core.deps.drafts.dropComposerDraft(draft);
  };
  const opening = createOpenSession(core, ask, saved, again, refreshConversation);

  return {
    ...lists,
    ...older,
    refreshConversation,
    isMissing,
    ...opening,
    readAgain: again.readAgain,

    /** Answers whether the list is up to date after it. */
    async renameSession(id: string, title: string): Promise<boolean> {
      await ask.computer.write<unknown>(
        (calls) => calls.renameSession(id, title),
        async () => {
          const { title: now } = fieldsOf(await ask.computer.read((calls) => calls.getAgentSessionDetail(id)));
          if (!isText(now)) throw codedError('session_without_title');
          return now === title || undefined;
        },
      );
      return lists.refreshConversations();
    },

    /** Answers whether the list is up to date after it. */
    async deleteSession(id: string): Promise<boolean> {
      const owner = ask.link.signal();
      const draft = sessionDraft(core.read(), id);
      const look = async () => (await isMissing(id)) || undefined;
      try {
        await ask.computer.write<unknown>((calls) => calls.deleteSession(id), look);
      } catch (error) {
        // Another device was faster, or the first answer was lost.
        if (!isRefusal(error) || !(await isMissing(id).catch(() => false))) throw error;
      }
      // Older computers tell of it in the next list, which is not believed when it was their only session. Others tell of it late,
      // and an open session that ends while the list is read would end that as well.
      await ask.deletions.forget(id, () => !owner.aborted);
      if (draft !== null) void forgetDraft(draft).catch(() => undefined);
      return lists.refreshConversations();
    },
  };
}
