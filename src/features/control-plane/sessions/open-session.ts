// Opens a session: what the phone has kept of it stands there at once, and what has happened since is read.
import { fieldsOf, isName, present } from '../../../../lib/json';
import { entryOf } from '../../../../lib/records';
import { createSingleFlight } from '../../../../lib/single-flight';
import { isInReach } from '../connection/model/how-connected';
import type { RuntimeData } from '../core/state';
import type { Core } from '../runtime/core';
import type { Ask } from '../runtime/services';
import { asMessagesPage, hasReceivedProjection, seedCachedSession } from './model/saved-page';
import { newConversation } from './model/state/conversation';
import type { ConversationsChange } from './model/state/conversation-read-state';
import { parseSessionModelRef } from './model/state/listed-metadata';
import type { ReadAgain } from './read-again';
import type { SavedSessions } from './saved-sessions';

/** Before a long session is drawn whole, its newest entries are to be seen. */
const FIRST_LOOK_MS = 50;

export function createOpenSession(
  core: Core,
  ask: Ask<'workHistory', 'catchUp' | 'reach'>,
  saved: SavedSessions,
  again: ReadAgain,
  refreshConversation: (id: string) => Promise<boolean>,
) {
  const { clock, computerNow, domains, read, submit, reading, active, authentication, cacheOwner, gates, log, subscribe } = core;
  const { sessions } = domains;
  const copies = createSingleFlight<string>();

  const copyOf = (id: string) => copies.join(`${cacheOwner()} ${id}`, () => saved.load(id));

  const drawAll = async (id: string) => {
    if (read().activeSessionId === id && !sessions.isDrawn(id)) await submit([sessions.projectActive()]);
  };

  /** Shows a session as it was kept, unless the computer has told of it. */
  const primeSessionFromCache = async (id: string): Promise<boolean> => {
    const job = reading();
    const isAwaited = () => job.isCurrent() && !hasReceivedProjection(sessions.readProjection(id));
    if (cacheOwner() === null || !isAwaited()) return false;
    try {
      const record = job.take(await copyOf(id));
      if (asMessagesPage(fieldsOf(record)['page']) === null) return false;
      const now = computerNow();
      const { model, thinkingLevel } = fieldsOf(record);
      const seed = sessions.publishSession(
        id,
        (known) => seedCachedSession(known, record, now) ?? known,
        (known) =>
          present({
            isFirstLook: true as const,
            model: known.model === undefined ? parseSessionModelRef(model) : undefined,
            thinkingLevel: known.thinkingLevel === undefined && isName(thinkingLevel) ? thinkingLevel : undefined,
          }),
        isAwaited,
      );
      if ((await submit([seed])).status !== 'committed') return false;
      clock.schedule(() => void drawAll(id), FIRST_LOOK_MS);
      return true;
    } catch {
      if (job.isCurrent()) log('probe', '会话缓存校验失败，保留原件并等待校订', false);
      return false;
    }
  };

  /** Whether something has happened in the session since the newest entry that the phone knows. */
  const isBehind = (id: string): boolean => {
    const row = read().conversations.find((one) => one.id === id);
    const { canonicalView, timeline } = sessions.readProjection(id) ?? {};
    if (canonicalView?.needsSync === true || again.isOwed(id)) return true;
    const newest = timeline?.at(-1);
    return row !== undefined && newest !== undefined && Date.parse(row.updatedAt) > newest.ts;
  };
  /** The session that was opened last without being read. */
  let unread: string | null = null;
  const readIfBehind = () => {
    const { activeSessionId: id, realtimeSyncStatus, conversations } = read();
    if (id === null || id !== unread || realtimeSyncStatus !== 'ready' || !isInReach(read()) || !gates.isForeground()) return;
    // An answer that grows is told on the session's own line.
    if (conversations.some((row) => row.id === id && row.status === 'running')) ask.later.catchUp.start();
    if (!isBehind(id)) return;
    void refreshConversation(id).then((isRead) => {
      if (isRead && unread === id) unread = null;
    });
  };
  // It may have been opened while the phone got in step, too late to be asked for.
  subscribe((state, before) => {
    if (state.realtimeSyncStatus === 'ready' && before.realtimeSyncStatus !== 'ready') readIfBehind();
    // What could not be read before the line was lost is read again now.
    if (state.connectionState === 'connected' && before.connectionState !== 'connected') void submit([domains.ui.takeBack('conversation')]);
  });

  /** The list may not reach back to a session that is opened from the work history, which tells where it works. */
  const listOpened = async (id: string, isCurrent: () => boolean) => {
    const isListed = ({ conversations }: Pick<RuntimeData, 'conversations'>) => conversations.some((row) => row.id === id);
    if (isListed(read()) || read().goneSessionIds.has(id)) return;
    const { title, directory } = entryOf((await ask.workHistory.loadWorkHistory())?.sessions ?? {}, id) ?? {};
    if (!directory) return;
    const row = { ...newConversation(id, read().runtimeConfig, directory, 0), ...present({ title }), updatedAt: '' };
    const withRow: ConversationsChange = (own) => (isListed(own) ? {} : { conversations: [...own.conversations, row] });
    await submit([domains.conversations.update(withRow, () => isCurrent() && read().activeSessionId === id)]);
  };

  return {
    primeSessionFromCache,
    /** Null leaves the open one. Quietly: what is saved; read only if it is out of date, with a line of its own once it works. */
    async open(id: string | null, quiet = false): Promise<void> {
      const [owner, login] = [cacheOwner(), authentication.read()];
      const isCurrent = () => active() && owner === cacheOwner() && login === authentication.read();
      const known =
        id === null ? sessions.showNone(isCurrent) : sessions.publishSession(id, (session) => session, { activate: true }, isCurrent);
      const isNew = id !== null && owner !== null && !hasReceivedProjection(sessions.readProjection(id));
      // Looked for while the session before it is left.
      if (isNew) copyOf(id).catch(() => undefined);
      // What could not be read was another session.
      await submit([known, domains.ui.takeBack('conversation')]);
      if (!isCurrent() || read().activeSessionId !== id) return;
      if (id !== null) void listOpened(id, isCurrent);
      const primed = id === null ? undefined : primeSessionFromCache(id);
      unread = quiet ? id : null;
      if (!gates.isForeground()) return;
      if (quiet) {
        await primed;
        if (isCurrent()) readIfBehind();
        return;
      }
      if (isInReach(read())) ask.later.catchUp.start();
      else if (id !== null) ask.later.reach.computer();
      if (id !== null && sessions.readProjection(id)?.canonicalView?.needsSync === true) void refreshConversation(id);
    },

    /** Reads the open session if that has failed so far, or something was missed of it. */
    async readIfOwed(): Promise<void> {
      const { activeSessionId: id, conversations } = read();
      if (id === null) return;
      const projection = sessions.readProjection(id);
      const isUnread = projection === undefined && conversations.some((row) => row.id === id);
      if (isUnread || projection?.canonicalView?.needsSync === true || again.isOwed(id)) again.readAgain(id);
    },
  };
}
