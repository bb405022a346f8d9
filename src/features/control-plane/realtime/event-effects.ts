// Does what an event leads to: first in the store, in one commit, then on disk. Whatever only has to be told of it is not waited for: a
// tone that fails must not hold up the events behind it.
import { abortError, isAbort, messageOf } from '../../../../lib/coded-error';
import { isNumber, textOr } from '../../../../lib/json';
import { type Command, requireCommitted } from '../../../../lib/transition';
import { outboxScopeKey, outboxScopeOf } from '../core/owner-keys';
import { identityOf } from '../core/snapshot-owner';
import type { Core } from '../runtime/core';
import type { Ask } from '../runtime/services';
import type { SessionProjection } from '../sessions/model/projection/session-projection';
import { rowsToKeep } from '../sessions/model/saved-list';
import { connectedPcPlatform } from '../sessions/model/session-groups';
import { withCurrentWorkspace } from '../sessions/model/workspace-display';
import { CHECKPOINT_SELECTIONS } from '../storage/model/checkpoint-selections';
import { createFactKeeper } from './live-facts';
import { confirmedPrompts } from './model/confirmed-prompts';
import { type EventEffect, effectsOf } from './model/effects-of';
import type { EventFrame, EventSink, FrameIdentity } from './model/event-sink';
import { type Known, type News, newsOf } from './model/news-of';
import { createSessionCopies } from './session-copies';

/** Who hears of events besides those that the state is about. */
export type Told = 'catchUp' | 'conversations' | 'answers' | 'catalog' | 'speeds' | 'toolGroupStyle' | 'appMail' | 'openApps';

const LATE_MS = 60_000;
const CANCELLED = 'realtime_scope_cancelled';
const unchanged = () => ({});

export function createEventEffects(core: Core, ask: Ask<'sessions' | 'outbox' | 'checkpoints' | 'deletions', Told>) {
  const { clock, computerNow, deps, domains, log, read, submit, cacheOwner } = core;
  const { sessions, interaction } = domains;
  const keepFacts = createFactKeeper(core, ask, createSessionCopies(core, ask));

  const known = ({ boot, scope }: FrameIdentity): Known => {
    const { runtimeConfig, activeSessionId } = read();
    return {
      now: computerNow(),
      boot,
      activeSessionId,
      config: runtimeConfig,
      readProjection: sessions.readProjection,
      previewTime: sessions.previewTime,
      floor: (id) => sessions.currentMetadataFloor(id, cacheOwner(), scope),
      receiptFact: ask.checkpoints.receiptFact,
      wasAnswered: (id) => interaction.isQuestionGuarded(id, clock.wall()),
      series: interaction.series(),
    };
  };

  const commandsOf = (
    { conversations, session, stop, newApps, ...news }: News,
    { isWanted: guard, scope }: FrameIdentity,
  ): readonly Command[] => {
    const commands: Command[] = [];
    if (conversations !== undefined) commands.push(domains.conversations.update(conversations, guard));
    if (news.interaction !== undefined || stop !== undefined) commands.push(interaction.update(news.interaction ?? unchanged, guard, stop));
    if (session?.kind === 'heard') commands.push(sessions.publishSession(session.id, session.derive, {}, guard));
    if (session?.kind === 'settings') commands.push(sessions.patchRuntime(session.id, session, cacheOwner(), scope, guard));
    if (session?.kind === 'deleted') commands.push(sessions.removeRuntime(session.id, guard));
    if (newApps !== undefined) commands.push(domains.catalog.bumpVersion(guard));
    if (news.workspace !== undefined) {
      const { path, ...source } = news.workspace;
      commands.push(domains.workspace.display(withCurrentWorkspace(path, connectedPcPlatform(read())), { source }, guard));
    }
    return commands;
  };

  const tell = (sessionId: string, news: News) => {
    const { tone, nextQuestion, endsSeries, readAgain, needsLine, fanIn, changedConfig } = news;
    if (endsSeries !== undefined) interaction.setSeries(null);
    if (nextQuestion !== undefined) ask.later.answers.answerNext(sessionId, nextQuestion);
    if (readAgain !== undefined) ask.later.conversations.readAgain(sessionId, readAgain);
    if (needsLine !== undefined) ask.later.catchUp.start();
    if (fanIn !== undefined) {
      ask.later.appMail.handleCrossAppFanIn(fanIn.type, fanIn.data);
      ask.later.openApps.hear(fanIn.type, fanIn.data);
    }
    if (changedConfig !== undefined) {
      ask.later.catalog.changed(changedConfig);
      ask.later.toolGroupStyle.changed(changedConfig);
    }
    try {
      if (tone === 'question') deps.notifications.notifyQuestionArrived();
      if (tone === 'turn') deps.notifications.notifyTurnDone();
    } catch (error) {
      log('probe', `提示音未响：${messageOf(error)}`, false);
    }
  };

  /** Answers nothing when everything is done at once. */
  const change = (news: News, identity: FrameIdentity): Promise<void> | undefined => {
    const { session } = news;
    if (session?.kind === 'heard' && session.isText) {
      // It counts as soon as the phone knows it; the next beat draws it.
      void ask.sessions.change(session.id, session.derive);
      return undefined;
    }
    const commands = commandsOf(news, identity);
    return commands.length === 0
      ? undefined
      : submit(commands).then((result) => {
          requireCommitted(result, CANCELLED);
        });
  };

  const later: Readonly<
    Record<Exclude<EventEffect, 'state'>, (frame: EventFrame, identity: FrameIdentity, news: News) => Promise<unknown>>
  > = {
    facts: keepFacts,

    async outbox({ data: { sessionId } }, _identity, { confirmedOutbox: confirmed = [], arrivals, receipts = arrivals }) {
      const ids = new Set(confirmed);
      if (receipts !== undefined) {
        const own = outboxScopeOf(identityOf(read()), '');
        const { pendingFirstMessage: first } = read();
        const entries = [...(await ask.outbox.entries()), ...(first === null ? [] : [first])].filter(
          (entry) =>
            entry.sessionId === sessionId &&
            entry.scope !== undefined &&
            outboxScopeKey({ ...entry.scope, directory: '' }) === outboxScopeKey(own),
        );
        for (const id of confirmedPrompts(String(sessionId), receipts, entries)) ids.add(id);
      }
      await Promise.all(Array.from(ids, ask.outbox.release));
    },

    async 'deleted-copy'(_frame, _identity, { session }) {
      if (session?.kind !== 'deleted') return;
      await Promise.all([ask.outbox.releaseSession(session.id), ask.deletions.forgetCopies([session.id])]);
      const owner = cacheOwner();
      if (owner !== null) await ask.checkpoints.commit(owner, [{ ...CHECKPOINT_SELECTIONS.sessionsList, data: rowsToKeep(read()) }]);
    },
  };

  /** The first event of another run: what was noted of the one before says nothing any more. */
  const meetRun = (boot: string | null) => {
    const applied = ask.checkpoints.appliedBoot();
    if (boot === null || boot === applied) return;
    if (applied !== null) sessions.resetSequenceMetadata();
    ask.checkpoints.resetFacts(boot);
  };

  /** What an event still has to tell that had happened before the list, the questions and the open session were read. */
  const withoutPast = (news: News, { boot, seq }: FrameIdentity, at: unknown): News => {
    if (news.session?.kind === 'deleted' || !domains.mobileSync.isPast(boot, seq)) return news;
    const { conversations: _, session: __, interaction: ___, stop: ____, fanIn, ...rest } = news;
    // An app that should have come in front then would cover what the user reads now.
    const isLate = fanIn?.type === 'ext.ui.focus' && !(isNumber(at) && computerNow() - at <= LATE_MS);
    return fanIn === undefined || isLate ? rest : { ...rest, fanIn };
  };

  const noteSpeeds = (sessionId: string, before: SessionProjection | undefined) => {
    const { speedSample: model, subagentSpeedSample: subagent } = sessions.readProjection(sessionId) ?? {};
    if (model && model !== before?.speedSample) ask.later.speeds.recordSample(sessionId, model.tokensPerMin);
    if (subagent && subagent !== before?.subagentSpeedSample)
      ask.later.speeds.recordSubagentSpeed(sessionId, subagent.subagentId, subagent.tokensPerMin);
  };

  /** Answers at once when nothing has to be waited for, as with every piece of text. */
  const apply = ({ data }: EventFrame, identity: FrameIdentity): News | Promise<News> => {
    meetRun(identity.boot);
    const news = withoutPast(newsOf(data, known(identity)), identity, data.ts);
    const sessionId = textOr(data.sessionId, '');
    const before = sessions.readProjection(sessionId);
    const finish = () => {
      noteSpeeds(sessionId, before);
      // Events about a session as a whole may name it in their data only.
      for (const id of new Set([sessionId, news.session?.id ?? ''])) if (id !== '') sessions.noteAppliedSequence(id, identity.seq ?? 0);
      if (news.previewAt !== undefined) sessions.notePreviewTime(sessionId, news.previewAt);
      if (news.receipts !== undefined) ask.checkpoints.noteReceipts(sessionId, news.receipts);
      tell(sessionId, news);
      return news;
    };
    return change(news, identity)?.then(finish) ?? finish();
  };

  const sinksOf = (frame: EventFrame): readonly EventSink[] => {
    let applied: News | Promise<News> | undefined;
    return effectsOf(frame.data, domains.mobileSync.isModern()).map((id): EventSink => {
      if (id === 'state') return { id, idempotent: false, apply: (_, identity) => (applied = apply(frame, identity)) };
      return {
        id,
        idempotent: true,
        async apply(_, identity) {
          const news = await applied;
          if (!identity.isWanted() || news === undefined) throw abortError(CANCELLED);
          await later[id](frame, identity, news).catch((error: unknown) => {
            // The app knows it: reading everything again would not make room on the disk.
            if (isAbort(error)) throw error;
          });
        },
      };
    });
  };

  return {
    of: sinksOf,
    reconcileIdle(sessionId: string) {
      const data = { type: 'session.status', sessionId, ts: computerNow(), data: { status: 'idle' } };
      const { boot = null, scope = '' } = domains.mobileSync.cursor() ?? {};
      void apply({ event: 'message', data }, { boot, scope, connectionGeneration: 0, ordinal: 0, isWanted: core.active });
    },
  };
}
