// What mini apps ask of the computer itself: to put the assistant to work, and to open a file with the right app.
import { wait, type Clock } from '../../lib/clock';
import { fieldsOf, isText, type JsonRecord, listOf, textOr } from '../../lib/json';
import { rowOf, textOf, type Session } from '../engine/sessions/session';
import type { SessionBook } from '../engine/sessions/session-book';
import type { Turns } from '../engine/turns/turns';
import type { Society } from '../people/society';
import { json, Refusal } from '../wire/reply';
import type { Call, Handler } from '../wire/routes';
import type { InstalledApps } from './installed';

interface SystemAppsOptions {
  readonly book: SessionBook;
  readonly turns: Turns;
  readonly now: () => number;
  readonly makeId: (prefix: string) => string;
  readonly workspace: () => string;
  readonly clock: Clock;
  readonly apps: InstalledApps;
  readonly owner: number;
  readonly cards: Society['cards'];
}

/** Which app opens which files. */
const openers: Readonly<Record<string, string>> = { csv: 'lantern-stock', txt: 'word-garden', md: 'word-garden', tsx: 'workbench' };

/**
 * Gives back handlers keyed by method and path, all sharing one map of created sessions. Calls
 * that need a session go through find, which refuses with a 404 by throwing, so the handlers need
 * no check of their own.
 */
export function systemApps(options: SystemAppsOptions): Readonly<Record<string, Handler>> {
  const { book, turns, now, makeId, workspace, clock, apps, owner, cards } = options;
  // From an app's clientRequestId to the session made for it, so that a repeated create call gets
  // the first session back instead of a second one.
  const created = new Map<string, string>();
  /** Tells the app what came of what it asked for. */
  const follow = async (id: string, pluginId: string, clientRequestId: string) => {
    // Asks every 300 ms on the given clock until the turn is over. A session that is gone from the
    // book counts as not busy, which ends the loop.
    while (book.get(id)?.busy === true) await wait(clock, 300);
    const { items = [], terminal } = book.get(id) ?? {};
    // Whatever is not a completed turn is told as failed: one that was stopped, one without a
    // terminal, or a session that no longer exists.
    const how = terminal?.reason === 'completed' ? 'completed' : 'failed';
    apps.tell(`sysapp.agent.reply.${how}`, pluginId, { sessionId: id, clientRequestId, text: textOf(items.at(-1)) });
  };

  const create = (call: Call): Session => {
    const request = call.text('clientRequestId');
    // A session that has left the book since is not found here, so the same request then makes a
    // new one and replaces the old entry.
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
    // Blank requests are not remembered; otherwise all callers that send no id would share one
    // session.
    if (request !== '') created.set(request, session.id);
    return session;
  };
  const find = (id: string): Session => {
    // A blank id means the current session: the first in the book's order that belongs to the
    // present workspace. The book's order therefore decides which one an app gets.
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
      // An app that sends no id gets a made one, and the turn and the later event both carry it,
      // so the two can be matched.
      const clientRequestId = call.text('clientRequestId') || makeId('cr_app');
      const taken = turns.send(id, { text: call.text('text'), clientRequestId });
      // Has to come after turns.send, because follow looks at busy straight away and would report
      // an idle session as finished. It is not awaited: the app gets its answer now and the
      // outcome later as an event.
      void follow(id, call.text('pluginId'), clientRequestId);
      return done({ sessionId: id, ...taken });
    },
    'POST /agent/sysapp/agent/stop': (call) => done({ stop: turns.stop(find(call.text('sessionId')).id, makeId('stop')) }),
    'GET /agent/sysapp/agent/status/:id': ({ params: { id = '' } }) => {
      const { busy, items } = find(id);
      return done({ sessionId: id, status: busy ? 'running' : 'idle', text: textOf(items.at(-1)) });
    },
    'POST /agent/sysapp/open': ({ text }) => {
      const path = text('path');
      // Takes the last extension, in lower case as written: "a/stock.csv" gives csv and so
      // lantern-stock, while "STOCK.CSV" or a path without an extension finds no app.
      const targetAppId = openers[/\.(\w+)$/.exec(path)?.[1] ?? ''];
      if (targetAppId === undefined) return json({ ok: false, error: `no_app_for_intent: ${path}` });
      apps.tell('ext.intent.received', targetAppId, { intent: 'file.open', payload: { path } });
      apps.tell('ext.ui.focus', targetAppId);
      return done({ targetAppId });
    },
    'POST /agent/sysapp/friends/invite': ({ input, text }) => {
      // One receiver may come as plain text and several as a list; both end up as numbers, so "12"
      // becomes [12].
      const to = (isText(input['to']) ? [input['to']] : listOf(input['to'])).map(Number);
      if (to.length === 0) return json({ ok: false, need_picker: true });
      // The card's words travel as the message's text, and what is left of the card goes into the
      // payload beside the app's id.
      const { text: words, ...card } = fieldsOf(input['card']);
      const payload = JSON.stringify({ app_id: text('pluginId'), ...card });
      // Seconds become milliseconds: 3600 gives 3,600,000. Left out, it is 0.
      const lastsMs = Number(input['expiresIn'] ?? 0) * 1000;
      const sent = cards.send({ from: owner, to, type: 'app-invite', text: textOr(words, ''), payload, lastsMs });
      // A text from cards.send is the reason it was not sent; otherwise it is the card.
      return isText(sent) ? json({ ok: false, error: sent }) : done({ card_id: sent.id });
    },
    'POST /agent/sysapp/friends/update-card': ({ input, text }) =>
      json({ ok: cards.update(owner, text('card_id'), { joined: Number(input['joined']), total: Number(input['total']) }) }),
  };
}
