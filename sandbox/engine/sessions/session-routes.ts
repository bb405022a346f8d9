// The sessions over HTTP, as phones of every age ask for them.
import { listOf, type JsonRecord } from '../../../lib/json';
import { HOME_THINKING_LEVELS as levels } from '../../../shared/agent-contract/home-defaults';
import type { Generation } from '../../cloud/computers';
import { portionOf, type Dialect } from '../../dialect/dialect';
import { json, Refusal } from '../../wire/reply';
import type { Call, Handler } from '../../wire/routes';
import type { Assets } from '../assets';
import type { MobileSync } from '../mobile-sync';
import type { Interactions } from '../turns/interactions';
import type { Turns } from '../turns/turns';
import { olderRequest } from './older-request';
import { promptFiles } from './prompt-files';
import { queueFacts, rowOf, textOf, type Session } from './session';
import type { SessionBook } from './session-book';
import { sessionSettings, type AskedSession } from './session-settings';
import { pageOf, stretchOf } from './session-window';
import { createWorkHistory } from './work-history';

/**
 * Answers the HTTP calls about sessions by turning each into work for the book, the turns, the
 * interactions or the sync. Handlers find their session through asked, which ends the call with a
 * 404 when there is none, and answer in a shape that depends on generation, dialect and the
 * profile asked for. Records do not change in place, so a handler that has changed a session must
 * look it up again before it answers. The map of created requests links a client's request id to
 * its session and makes repeated creation harmless.
 */
interface SessionRoutesOptions {
  readonly dialect: Dialect;
  readonly book: SessionBook;
  readonly turns: Turns;
  readonly interactions: Interactions;
  readonly sync: MobileSync;
  readonly assets: Assets;
  /** The sessions by the requests that made them. */
  readonly created: Map<string, string>;
  readonly generation: Generation;
  readonly boot: () => string;
  readonly now: () => number;
  readonly makeId: (prefix: string) => string;
  readonly workspace: () => string;
}

export function sessionRoutes(options: SessionRoutesOptions): Readonly<Record<string, Handler>> {
  const { dialect, book, turns, interactions, sync, assets, created, generation, boot, now, makeId, workspace } = options;
  const modern = generation === 'modern';
  // Made once for all calls, not per request.
  const workHistory = createWorkHistory(assets);
  const portionIn = (query: URLSearchParams) => portionOf(dialect, Number(query.get('limit') ?? 50));

  const asked: AskedSession = ({ params }) => {
    const session = book.get(params['id'] ?? '');
    if (session === undefined) throw new Refusal(json({ error: { code: 'session.not_found' } }, 404));
    return session;
  };
  const entry = (session: Session): JsonRecord => {
    // The generation gives the usual form, and the dialect gets a way to turn it round. The other
    // form has directory in place of workspace and nests the times.
    if (dialect.or('forms', generation !== 'old', (usual) => !usual)) return { ...rowOf(session) };
    const { id, title, workspace: directory, createdAt, updatedAt } = session;
    return { id, title, directory, time: { created: createdAt, updated: updatedAt } };
  };
  const profile = ({ url }: Call) => url.searchParams.get('profile');

  const list: Handler = (call) => {
    const query = call.url.searchParams;
    if (modern && profile(call) === 'mobile-list-v1') return json(sync.sessions(query));
    // These two profiles leave before the workspace filter and the paging below, and only the
    // modern generation knows them.
    if (modern && profile(call) === 'mobile-work-batch-v1')
      return json(workHistory(book.all(), JSON.parse(query.get('cursors') ?? '{}'), query.get('sessionId')));
    const wanted = query.get('workspace');
    // No workspace and "all" both mean no filter.
    const all = book.all().filter((session) => wanted === null || wanted === 'all' || session.workspace === wanted);
    // The cursor is a position in the filtered list, so the same workspace must be asked for on
    // each page.
    const from = Number(query.get('cursor') ?? 0);
    const next = from + portionIn(query);
    const sessions = all.slice(from, next);
    // With portions of 50 and 120 sessions the cursors are 50 and 100, and the third page has
    // none, as 150 is not below 120. The other rule only asks whether the page is full: with
    // exactly 100 sessions it gives a cursor after the second page, and the third is empty.
    const hasMore = dialect.or('ends', next < all.length, () => from + sessions.length === next);
    return json({ sessions: sessions.map(entry), ...(hasMore ? { nextCursor: String(next) } : {}) });
  };

  const messages: Handler = (call) => {
    const query = call.url.searchParams;
    const session = asked(call);
    if (modern && profile(call) === 'mobile-window-v1') return json(sync.messages(session.id, query));
    // Only the form that extrasOf hands out counts, such as before-70; a missing or different
    // cursor gives the latest messages.
    const before = /^before-(\d+)$/.exec(query.get('cursor') ?? '')?.[1];
    const stretch = stretchOf(session, portionIn(query), before === undefined ? {} : { before: Number(before) });
    // The view is split off so that it goes out only to those who asked with view=1, and not at
    // all to the old generation.
    const { view, ...page } = pageOf(session, boot(), stretch);
    return json(generation === 'old' || query.get('view') !== '1' ? page : { ...page, view });
  };

  const prompt: Handler = (call) => {
    const { id } = asked(call);
    // Comes before the changes below, so that attachments which cannot be taken leave the session
    // as it was.
    const parts = promptFiles(listOf(call.input['attachments']), assets);
    const clientRequestId = call.text('clientRequestId');
    const queue = call.text('queue');
    // Before reveal, so that the session.created event of a prepared session already shows the
    // chosen model, and before send, so that the turn starts with it.
    choose(call);
    book.reveal(id);
    return json(
      turns.send(id, {
        text: call.text('text'),
        parts,
        ...(clientRequestId === '' ? {} : { clientRequestId }),
        ...(queue === '' ? {} : { queue }),
      }),
    );
  };

  const create: Handler = (call) => {
    const clientRequestId = call.text('clientRequestId');
    const isPrepared = call.input['prepared'] === true;
    // A repeated request id finds the session made the first time. If that session has since been
    // removed, a new one is made and takes over the id.
    const known = book.get(created.get(clientRequestId) ?? '');
    if (known !== undefined) {
      // A client may prepare a session and then create it with the same id: the second call makes
      // it visible. Another prepared call leaves it as it is.
      if (!isPrepared) book.reveal(known.id);
      // Read again, because `known` is the record from before the reveal.
      return json(entry(book.get(known.id) ?? known));
    }
    const model = call.input['model'] as Session['model'] | undefined;
    // An unknown or missing thinking level falls back to high, and a missing title or directory to
    // a default. A prepared session is stored without an event.
    const session = book.add({
      id: makeId('ses'),
      title: call.text('title') || '新会话',
      workspace: call.text('directory') || workspace(),
      createdAt: now(),
      isPrepared,
      model: model ?? { providerId: 'dedide', modelId: 'tidewater-3' },
      thinkingLevel: levels.find((level) => level === call.text('thinkingLevel')) ?? 'high',
    });
    // Calls without a request id are not remembered, or they would all count as repeats of one
    // another.
    if (clientRequestId !== '') created.set(clientRequestId, session.id);
    return json(entry(session));
  };

  /** A prompt may come with another model or level than the session has. */
  const choose = (call: Call) => {
    const { id, model, thinkingLevel } = asked(call);
    const wanted = call.input['model'] as Session['model'] | undefined;
    // A level that is not in the list is ignored, and the session keeps its own.
    const level = levels.find((known) => known === call.text('thinkingLevel')) ?? thinkingLevel;
    // Compared by both ids, since the objects themselves differ with every call.
    const isOther = wanted !== undefined && (wanted.modelId !== model.modelId || wanted.providerId !== model.providerId);
    // Without a real difference nothing is written, so an ordinary prompt causes no
    // session.updated event.
    if (isOther || level !== thinkingLevel) book.update(id, { model: wanted ?? model, thinkingLevel: level });
  };

  const pending = (requests: readonly JsonRecord[]) => json({ requests: generation === 'old' ? requests.map(olderRequest) : requests });

  const answer: Handler = ({ params, input }) => {
    // Presence decides, not the value: a decision of false or null is still passed on as the
    // decision.
    const value = 'decision' in input ? input['decision'] : input['answer'];
    if (interactions.answer(params['request'] ?? '', value)) return json({ ok: true });
    throw new Refusal(json({ error: { code: 'request_not_found' } }, 404));
  };

  return {
    ...sessionSettings({ book, now, makeId, asked }),
    'GET /agent/sessions': list,
    'POST /agent/sessions': create,
    'GET /agent/sessions/status': () => json(Object.fromEntries(book.all().map(({ id, busy }) => [id, { type: busy ? 'busy' : 'idle' }]))),
    'GET /agent/sessions/requests/:request': ({ params: { request = '' } }) => {
      const sessionId = created.get(request);
      if (sessionId === undefined) throw new Refusal(json({ error: { code: 'request_not_found' } }, 404));
      return json({ status: 'accepted', clientRequestId: request, sessionId });
    },
    'GET /agent/sessions/:id': (call) => json(rowOf(asked(call))),
    'PATCH /agent/sessions/:id': (call) => {
      // The session is asked for again below, so that the answer has the new title.
      book.update(asked(call).id, { title: call.text('title') });
      return json(entry(asked(call)));
    },
    'DELETE /agent/sessions/:id': (call) => {
      const { id } = asked(call);
      // The turn ends first, while the session still exists; a pen that reads it after the removal
      // throws.
      turns.end(id);
      book.remove(id);
      return json({ ok: true });
    },
    'GET /agent/sessions/:id/export': (call) => {
      const { title, items } = asked(call);
      // Replaces in one pass, so the & of a new entity is not escaped again: "<" becomes "&#60;".
      // Quotes stay, so this suits text between tags but not attribute values.
      const escape = (text: string) => text.replace(/[&<>]/g, (sign) => `&#${sign.charCodeAt(0)};`);
      const lines = items.map((item) => `<h4>${item.message.role}</h4><pre>${escape(textOf(item))}</pre>`);
      return {
        status: 200,
        headers: { 'content-type': 'text/html; charset=utf-8' },
        body: `<!doctype html><meta charset="utf-8"><title>${escape(title)}</title><h1>${escape(title)}</h1>${lines.join('')}`,
      };
    },
    'GET /agent/sessions/:id/messages': messages,
    'GET /agent/sessions/:id/archive/:compaction/messages': (call) => {
      const session = asked(call);
      const compaction = session.marks['compactions']?.find(({ id }) => id === call.params['compaction']);
      if (compaction === undefined) throw new Refusal(json({ error: { code: 'archive.not_found' } }, 404));
      // The archive ends before the first message made at or after the compaction. When there is
      // no such message, it runs to the last one.
      const until = session.items.find(({ message }) => message.createdAt >= Number(compaction['ts']))?.ordinal;
      // A cursor from an earlier page wins over that end, so paging goes on further back.
      const before = /^before-(\d+)$/.exec(call.text('cursor'))?.[1] ?? until;
      const { view: _view, ...page } = pageOf(
        session,
        boot(),
        stretchOf(session, 50, before === undefined ? {} : { before: Number(before) }),
      );
      // An archived stretch is told as idle, even while the session itself is at work.
      return json({ ...page, busy: false });
    },
    'POST /agent/sessions/:id/prompt': prompt,
    'POST /agent/sessions/:id/abort': (call) => json({ stop: turns.stop(asked(call).id, call.text('stopActionId') || makeId('stop')) }),
    'POST /agent/sessions/:id/subagents/:subagent/abort': (call) => {
      // Marks the subagent as aborted in the session and tells of it; an unknown subagent id
      // changes no record, but the event is sent all the same.
      book.pen(asked(call).id).endSubagent(call.params['subagent'] ?? '', 'aborted');
      return json({ ok: true });
    },
    'GET /agent/sessions/:id/queue': (call) => json(queueFacts(asked(call))),
    'DELETE /agent/sessions/:id/queue/:message': (call) => {
      if (turns.recall(asked(call).id, call.params['message'] ?? '')) return json({ ok: true });
      throw new Refusal(json({ error: { code: 'message_not_queued' } }, 404));
    },
    'POST /agent/sessions/:id/queue/drain': (call) => {
      if (!turns.drain(asked(call).id)) throw new Refusal(json({ error: { code: 'session_busy' } }, 409));
      // Asked for after the drain, so that the answer has the stop episode as the drain left it.
      return json({ stopEpisode: asked(call).stop });
    },
    'GET /agent/todos': ({ text }) => json({ todos: book.get(text('sessionId'))?.todos ?? [] }),
    'GET /agent/permissions': () => pending(interactions.permissions()),
    'GET /agent/questions': () => pending(interactions.questions()),
    'POST /agent/permissions/:request': answer,
    'POST /agent/questions/:request': answer,
  };
}
