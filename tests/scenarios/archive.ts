/*
 * Reads the archive of a summed-up session through a paging store and checks that no failure loses
 * or repeats a page. One store is carried from opening through a refused page, a retry and a stale
 * cursor to the first word, where its rows are compared with the computer's own items. The steps
 * build on each other, since the state just after opening is the measure for the later ones. Two
 * further stores check how an opening itself can fail.
 */
import { deepEqual, equal, ok } from 'node:assert/strict';
import { troubles } from '../../sandbox/wire/troubles';
import { createArchiveSession } from '../../src/components/session-archive/archive-session';
import type { ChatRow } from '../../src/features/control-plane/sessions/model/rows/chat-row';
import { connectedPhone } from '../whole-phone';
import type { Scenario } from './scenario';

const asked = (rows: readonly ChatRow[]) =>
  rows.flatMap((row) => (row.kind === 'user' ? row.parts.flatMap((part) => (part.type === 'text' ? [part.text] : [])) : []));

/** A session whose older half was summed up, read to its first word over a line that has its moods. */
export const scenario: Scenario = {
  about: 'what was said before a session was summed up is read page by page, whatever fails on the way',
  async run({ say }) {
    const { phone, computer, world, clock } = await connectedPhone();
    const session = computer.engine.sessions.all().find(({ title }) => title === '给灯笼写商品文案');
    // Taken before `cmp_later` is marked, so the archive read below stays that of the earlier
    // summary.
    const compactionId = String(session?.marks['compactions']?.[0]?.['id']);
    ok(session);
    // It is summed up once more since.
    computer.engine.sessions
      .pen(session.id)
      .mark('compactions', { id: 'cmp_later', tokensBefore: 9 }, { type: 'compaction.end', data: {} });
    const open = (id = compactionId) =>
      createArchiveSession({
        compactionId: id,
        fetchPage: (cursor) => phone.state().loadArchivePage(session.id, id, cursor),
        now: clock.wall,
      });
    const archive = open();
    const look = () => {
      const { status, rows, failure = '', hasOlder } = archive.getState();
      // A failure stands right after the status: 12 prompts with older ones left give "ready 12
      // and more", and "ready network 12 and more" after a failed page. The `replace` calls below
      // rely on this form.
      return `${status} ${failure}${failure && ' '}${asked(rows).length}${hasOlder ? ' and more' : ''}`;
    };

    // Whoever opens it leaves the conversation, and with it ends every read.
    const opening = archive.start();
    await phone.finish(phone.state().setActiveSession(session.id));
    await phone.finish(opening);
    const newest = look();
    say(`opened: ${newest}`);
    equal(archive.getState().status, 'ready');

    world.faults.add(troubles.refuse('/archive/', 500, 'engine.busy', 1));
    await phone.finish(archive.loadOlder());
    equal(look(), newest.replace('ready', 'ready network'));
    await phone.finish(archive.loadOlder());
    // A failed page stays failed until `retry`; a second `loadOlder` changes nothing.
    equal(look(), newest.replace('ready', 'ready network'), 'scrolling asks no more');
    await phone.finish(archive.retry());
    const second = look();
    say(`one page failed and was tried again: ${second}`);

    world.faults.add(troubles.staleCursor());
    await phone.finish(archive.loadOlder());
    // The state is that of the opening again, not `second`: pages read since then are dropped with
    // the cursor.
    equal(look(), newest, 'a forgotten place begins anew');

    while (archive.getState().hasOlder) await phone.finish(archive.loadOlder());
    const said = session.items.flatMap(({ message }) => (message.role === 'user' ? message.parts.flatMap(({ text = '' }) => [text]) : []));
    // Order counts as well as text, so a page missing, doubled or misplaced fails here.
    deepEqual(asked(archive.getState().rows), said);
    const marks = archive.getState().rows.flatMap((row) => (row.kind === 'user' || row.kind === 'assistant' ? [] : [row.kind]));
    equal(marks.filter((kind) => kind === 'compact').length, 1);
    say(`to the first word: ${look()}, as the computer has them`);

    const refusals = [
      ['gone', open('cmp_unknown'), 'not_found'],
      ['a road that cannot', open(), 'unavailable'],
    ] as const;
    for (const [what, other, failure] of refusals) {
      // Added just before the second store starts, so that it does not meet the first. An unknown
      // route must read as `unavailable`, not as `not_found`, although it is a 404 too.
      if (failure === 'unavailable') world.faults.add(troubles.refuse('/archive/', 404, 'route_unknown', 1));
      await phone.finish(other.start());
      equal(other.getState().failure, failure);
      say(`${what}: ${failure}`);
    }
    phone.host.dispose();
  },
};
