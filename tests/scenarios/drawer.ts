/*
 * Fills a computer with sessions of known age, then reads the history drawer as lines of text and
 * compares them with what the user should see. One connected phone goes through staysInOrder and
 * then keepsWhatIsChanged, which relies on the pin and the extra session from the first and ends
 * with a restart on the same kept storage. Paging has a phone and a world of its own, because it
 * needs a long list.
 */
import { deepEqual, equal, ok } from 'node:assert/strict';
import { DAY } from '../../lib/clock';
import type { World } from '../../sandbox/world';
import { drawerLocalOrder, historyFacts, historyOf, historyRows } from '../../src/components/history/history-rows';
import { firstView, type HistoryView } from '../../src/components/history/history-view';
import { historyTexts as texts } from '../../src/components/history/texts';
import { connectedPhone, startPhone, type WholePhone } from '../whole-phone';
import type { Scenario, Stage } from './scenario';

const SHOP = '/Users/xiaohe/code/lantern-shop';
/**
 * Path, title prefix, number of sessions, age in days. The numbers are chosen for the drawer's
 * limits: 11 is one more than the ten that a group shows, so one stays hidden, and the group of 16
 * days ago falls under the earlier ones, giving one hidden group with three sessions.
 */
const workspaces = [
  [SHOP, '灯笼', 11, 0],
  ['/Users/xiaohe/code/tea-map', '茶园', 2, 4],
  ['/Users/xiaohe/Documents/毕业论文', '论文', 3, 16],
] as const;

/** Eleven sessions of today, two of four days ago, three of sixteen. */
function fill(world: World, now: number) {
  // Sessions that the world brings along would change rows and counts, so they go first. Within a
  // group, number n is made n minutes before the group's day: 灯笼 1 is the newest and stands on
  // top.
  const { sessions } = world.computer('pc-studio').engine;
  for (const { id } of sessions.all()) sessions.remove(id);
  for (const [workspace, name, count, daysAgo] of workspaces)
    for (let at = 1; at <= count; at++)
      sessions.add({
        id: `${name}-${at}`,
        title: `${name} ${at}`,
        workspace,
        createdAt: now - daysAgo * DAY - at * 60_000,
        model: { providerId: 'dedide', modelId: 'tidewater-3' },
        thinkingLevel: 'high',
      });
}

/** The drawer as it was opened: it keeps that order until it is opened anew. */
function openDrawer(phone: WholePhone, now: number) {
  // The order is worked out once and kept by the returned function, while the facts are read from
  // the state at each look. That is how new data can appear without moving the rows.
  const order = drawerLocalOrder(historyOf(historyFacts(phone.state())), now);
  return (change: Partial<HistoryView> = {}, query = '') =>
    historyRows(historyOf(historyFacts(phone.state())), order, { ...firstView, ...change }, query).map((row) => {
      if (row.kind === 'session') return row.conversation.title;
      if (row.kind === 'workspace') return `${row.folded ? '>' : 'v'} ${row.name} ${row.count}`;
      if (row.kind === 'group-more') return row.expanded ? texts.less : texts.more(row.hidden);
      return row.expanded ? texts.withoutEarlier : texts.earlier(row.hiddenGroups, row.hiddenSessions);
    });
}

/**
 * Both ends are included: from 1 to 10 makes ten titles.
 */
const lanterns = (from: number, to: number) => Array.from({ length: to - from + 1 }, (_, at) => `灯笼 ${from + at}`);

type Home = Awaited<ReturnType<typeof connectedPhone>>;

async function staysInOrder({ phone, clock, computer }: Home, { say }: Stage) {
  const look = openDrawer(phone, clock.wall());
  const around = [texts.more(1), '> tea-map 2', texts.earlier(1, 3)];
  deepEqual(look(), ['v lantern-shop 11', ...lanterns(1, 10), ...around]);
  say(look().join('\n'));
  deepEqual(look({ expandedGroups: new Set([SHOP]) }).slice(-4), ['灯笼 11', texts.less, ...around.slice(1)]);
  deepEqual(look({ showsEarlier: true }).slice(-2), ['> 毕业论文 3', texts.withoutEarlier]);
  // A search answers with the bare session, without a heading, and reaches into a group that is
  // otherwise hidden as an earlier one.
  deepEqual(look({}, '论文 2'), ['论文 2']);

  phone.state().togglePinnedSession('灯笼-3');
  await computer.otherDevice.chooseWorkspace(SHOP);
  await computer.otherDevice.create('新的');
  await clock.advance(1000);
  await computer.otherDevice.send('灯笼-9', '再想想');
  await clock.advance(2000);
  // The list has 12 now. The pinned session leads and the new one follows; 灯笼 9, although just
  // written to, has not jumped up.
  deepEqual(look().slice(0, 6), ['v lantern-shop 12', '灯笼 3', '新的', '灯笼 1', '灯笼 2', '灯笼 4']);
  // As the drawer does when it opens.
  await phone.finish(phone.state().refreshConversations());
  // Row 0 is the heading and row 1 the pinned session, so row 2 is the first place that goes by
  // activity.
  equal(openDrawer(phone, clock.wall())()[2], '灯笼 9');
  say('while it is open a new session stands below the pinned ones, and nothing else moves');
}

async function keepsWhatIsChanged({ phone, clock, world, kept }: Home, { say }: Stage) {
  const { renameSession, deleteSession, patchWorkspaceMeta } = phone.state();
  equal((await phone.finish(renameSession('灯笼-1', '第一盏')))?.status, 'fulfilled');
  equal((await phone.finish(deleteSession('灯笼-2')))?.status, 'fulfilled');
  await phone.finish(patchWorkspaceMeta('/Users/xiaohe/code/tea-map', { folded: false, pinned: clock.wall() }));
  const folded = phone.state().workspaceMeta;
  const heal = world.faults.add({ method: 'PATCH', path: '/workspace/meta', answer: { status: 500 } });
  equal((await phone.finish(patchWorkspaceMeta(SHOP, { folded: true })))?.status, 'rejected');
  heal();
  // Strict equality of objects means identity: the refused change has to put back the very object
  // from before, not one that looks like it.
  equal(phone.state().workspaceMeta, folded);
  say('a fold that the computer refuses is taken back');

  await clock.advance(2000);
  phone.host.dispose();
  const later = startPhone(world, clock, kept);
  await clock.advance(3000);
  const rows = openDrawer(later, clock.wall())();
  // The pinned workspace comes first and is unfolded. The shop counts 11 again: eleven at the
  // start, one made by the other device, one deleted.
  deepEqual(rows.slice(0, 5), ['v tea-map 2', '茶园 1', '茶园 2', 'v lantern-shop 11', '灯笼 3']);
  ok(rows.includes('第一盏') && !rows.includes('灯笼 2'));
  say('names, pins and folds are the same after a restart');
  later.host.dispose();
}

async function loadsMore({ say }: Stage) {
  const { phone, world } = await connectedPhone({ chores: 110 });
  const { loadMoreConversations } = phone.state();
  const before = phone.state().conversations.length;
  equal(phone.state().hasMoreConversations, true);
  // The next request for the list is refused once as stale. Loading has to recover within the same
  // call, since it is not asked a second time here.
  world.faults.add({
    path: 'mobile-list-v1',
    times: 1,
    answer: { status: 409, body: JSON.stringify({ error: { code: 'mobile.cut_stale' } }) },
  });
  await phone.finish(loadMoreConversations());
  ok(phone.state().conversations.length > before);
  say(`more are loaded (${before}, then ${phone.state().conversations.length}), also when the list has changed meanwhile`);
  phone.host.dispose();
}

export const scenario: Scenario = {
  about: 'the history drawer: what it lists, what stays in place while it is open, and what outlasts a restart',
  async run(stage) {
    const home = await connectedPhone({
      prepare(world) {
        // The ages count back from this moment, while the drawer sorts by the phone's clock; the
        // two must lie close together for the groups to fall as expected.
        fill(world, Date.UTC(2027, 0, 1));
      },
    });
    await staysInOrder(home, stage);
    await keepsWhatIsChanged(home, stage);
    await loadsMore(stage);
  },
};
