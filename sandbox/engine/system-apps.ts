// What mini apps ask of the computer itself: to put the assistant to work, and to open a file with the right app.
import type { JsonRecord } from '../../lib/json';
import { json, Refusal } from '../wire/reply';
import type { Call, Handler } from '../wire/routes';
import { rowOf, textOf, type Session } from './sessions/session';
import type { SessionBook } from './sessions/session-book';
import type { Turns } from './turns/turns';

/**
 * Answers the calls of mini apps by translating them into work on the session book and the turns.
 * Each handler reads its fields from the call, settles on a session through `find` or `create`,
 * and wraps the outcome with `done`. A session that cannot be found leaves by a thrown `Refusal`,
 * so handlers need no check of their own. The only state kept here is the map from request ids to
 * created sessions.
 */
interface SystemAppsOptions {
  readonly book: SessionBook;
  readonly turns: Turns;
  readonly now: () => number;
  readonly makeId: (prefix: string) => string;
  readonly workspace: () => string;
}

/** Which app opens which files. */
const openers: Readonly<Record<string, string>> = { csv: 'lantern-stock', txt: 'word-garden', md: 'word-garden' };

export function systemApps({ book, turns, now, makeId, workspace }: SystemAppsOptions): Readonly<Record<string, Handler>> {
  const created = new Map<string, string>();

  const create = (call: Call): Session => {
    // A repeated request id gets the session made the first time, as long as the book still has
    // it, so a retry does not create a second one.
    const request = call.text('clientRequestId');
    const known = book.get(created.get(request) ?? '');
    if (known !== undefined) return known;
    const session = book.add({
      id: makeId('ses'),
      title: call.text('title') || '新会话',
      workspace: workspace(),
      createdAt: now(),
      model: { providerId: 'dedide', modelId: 'tidewater-3' },
      thinkingLevel: 'high',
    });
    // An empty id is not remembered, or all callers without one would share a single session.
    if (request !== '') created.set(request, session.id);
    return session;
  };
  const find = (id: string): Session => {
    // An empty id means the first session, in the book's order, that belongs to the present
    // workspace. The routes for the current session and model rely on this.
    const session = id === '' ? book.all().find((each) => each.workspace === workspace()) : book.get(id);
    if (session === undefined) throw new Refusal(json({ ok: false, code: 'session_not_found', error: '找不到会话' }, 404));
    return session;
  };
  const done = (facts: JsonRecord) => json({ ok: true, ...facts });

  return {
    'GET /agent/sysapp/session/current': () => done({ session: rowOf(find('')) }),
    'GET /agent/sysapp/session/list': () => done({ sessions: book.all().slice(0, 50).map(rowOf) }),
    'GET /agent/sysapp/model/current': () => done({ model: find('').model }),
    'POST /agent/sysapp/session/create': (call) => done({ session: rowOf(create(call)) }),
    'POST /agent/sysapp/agent/send': (call) => {
      const { id } = find(call.text('sessionId'));
      // An empty id is replaced too, so `turns.send` gets an id even when the app names none.
      const clientRequestId = call.text('clientRequestId') || makeId('cr_app');
      return done({ sessionId: id, ...turns.send(id, { text: call.text('text'), clientRequestId }) });
    },
    'POST /agent/sysapp/agent/stop': (call) => done({ stop: turns.stop(find(call.text('sessionId')).id, makeId('stop')) }),
    'GET /agent/sysapp/agent/status/:id': ({ params: { id = '' } }) => {
      const { busy, items } = find(id);
      return done({ sessionId: id, status: busy ? 'running' : 'idle', text: textOf(items.at(-1)) });
    },
    'POST /agent/sysapp/open': ({ text }) => {
      const path = text('path');
      // Only the last extension counts: `notes/today.md` yields `md` and so `word-garden`, while a
      // path without one finds no app.
      const targetAppId = openers[/\.(\w+)$/.exec(path)?.[1] ?? ''];
      return targetAppId === undefined ? json({ ok: false, error: `no_app_for_intent: ${path}` }) : done({ targetAppId });
    },
  };
}
