/*
 * Takes one phone through the life of its session list with a computer that lacks the bootstrap
 * route: reading lists and long sessions, keeping some in memory, marking a workspace and starting
 * without a network. The expected values come from the sandbox, either from its own sessions or
 * from its log of requests. All parts share one household and run in a fixed order, since the
 * later ones use the list, the session and the marks that the earlier ones leave behind.
 */
import { deepEqual, equal } from 'node:assert/strict';
import { portionOf } from '../../sandbox/dialect/dialect';
import { collectGroups, connectedPcPlatform } from '../../src/features/control-plane/sessions/model/session-groups';
import { connectedPhone, startPhone } from '../whole-phone';
import type { Scenario, Stage } from './scenario';

/** Signed in, with a computer that has no table of contents, as the older ones are. */
async function moveIn() {
  const home = await connectedPhone({
    chores: 110,
    prepare({ faults }) {
      // The 404 sends the phone down the path for older computers, where lists are fetched page by
      // page.
      faults.add({ path: 'mobile-bootstrap-v1', answer: { status: 404 } });
    },
  });
  const { clock, world, kept, phone } = home;
  equal(phone.state().connectionState, 'connected');
  return {
    ...home,
    /** How many sessions or messages come at once. */
    page: portionOf(world.dialect, 50),
    /** How many requests that match have reached the computer since the last look. */
    asked(path: RegExp) {
      const count = world.log.find({ computer: 'pc-studio', path }).length;
      // The whole log is cleared, not just the entries that match, so asking about one path also
      // forgets the others.
      world.log.clear();
      return count;
    },
    restart: () => startPhone(world, clock, kept),
  };
}
type Household = Awaited<ReturnType<typeof moveIn>>;

const LIST = /^\/agent\/sessions\?/;
const PAGES = /\/messages\?/;

async function readsTheList({ phone, clock, world, asked, page }: Household, { say }: Stage) {
  const { refreshConversations } = phone.state();
  // Called for its clearing alone: requests made while connecting must not count as pages.
  asked(LIST);
  await phone.answer(refreshConversations());
  const pages = asked(LIST);
  const { conversations, workspaceRecents: recents, currentWorkspacePath: current, workspaceMeta: meta } = phone.state();
  const groups = collectGroups({ conversations, recents, current, meta, hostPlatform: connectedPcPlatform(phone.state()) });
  // At 50 sessions a page, 120 of them take 3 requests, the last one partly filled.
  deepEqual([conversations.length, pages], [120, Math.ceil(120 / page)]);
  say(`120 sessions in ${groups.length} workspaces come in ${pages} pages`);

  await clock.advance(14_000);
  // 14 seconds after the last reading the list still counts as fresh. The pattern matches any
  // path, so 0 means that nothing at all was asked.
  deepEqual([await phone.answer(refreshConversations({ respectTtl: true })), asked(/./)], [true, 0]);
  await clock.advance(2000);
  await phone.answer(refreshConversations({ respectTtl: true }));
  // Two more seconds make 16, past the limit of 15, and the whole list is read again.
  equal(asked(LIST), pages);
  say('whoever asks again within 15 seconds gets the same list, and the computer is left alone');

  const { pendingPermissionsByConversation: permissions, pendingQuestionsByConversation: questions } = phone.state();
  const heal = world.faults.add({ path: '/agent/questions', answer: { status: 500 } });
  // The refresh succeeds and no notice is shown, although one of its requests fails.
  deepEqual([await phone.answer(refreshConversations()), phone.state().notice], [true, null]);
  heal();
  equal(phone.state().pendingPermissionsByConversation, permissions);
  // Compared by identity: the failed reading must leave the earlier questions untouched, not
  // replace them with an empty set.
  equal(phone.state().pendingQuestionsByConversation, questions);
  say(
    `${Object.keys(permissions).length + Object.keys(questions).length} sessions ask something, also when questions cannot be read for once`,
  );
}

async function readsALongSession({ phone, asked, world, page }: Household, { say }: Stage) {
  const { setActiveSession, refreshConversation, loadOlderMessages, conversations } = phone.state();
  const [long, other] = ['给灯笼写商品文案', '按海拔给茶园上色'].map((title) => conversations.find((row) => row.title === title)?.id ?? '');
  if (long === undefined || other === undefined) throw new Error('the sandbox tells other stories now');
  const messages =
    world
      .computer('pc-studio')
      .engine.sessions.all()
      .find(({ id }) => id === long)?.items ?? [];
  const all = messages.length;
  // Tells how many user messages are among the newest ones, reckoned from the computer's own
  // items. It is the measure for `shown`, which counts user rows on the phone.
  const prompts = (newest: number) => messages.slice(-newest).filter(({ message }) => message.role === 'user').length;
  const shown = () => phone.state().activeSessionRows.filter(({ kind }) => kind === 'user').length;

  await phone.answer(setActiveSession(long));
  await phone.answer(refreshConversation(long));
  const counts = [shown()];
  // Left running on purpose: the mark must be set as soon as the call returns, and the switch of
  // session below has to cut the loading off.
  const cutOff = loadOlderMessages(long);
  equal(phone.state().loadingOlderBySession[long], true);
  await phone.answer(setActiveSession(other));
  // A loading that was cut off resolves to false instead of rejecting, and leaves no mark behind,
  // not even a false one.
  deepEqual([await phone.answer(cutOff), phone.state().loadingOlderBySession], [false, {}]);
  await phone.answer(setActiveSession(long));
  say('opening another session ends the loading of older messages, and its mark');

  // The count is taken after each loaded page, the last included, so `counts` has one entry for
  // each page, with the opening as the first.
  for (let hasMore = true; hasMore; counts.push(shown())) hasMore = await phone.answer(loadOlderMessages(long));
  // After the nth page the newest n times `page` messages should be there, capped at the total.
  // With 50 a page and 120 messages that is 50, 100 and 120.
  const wanted = counts.map((_, at) => prompts(Math.min(all, (at + 1) * page)));
  asked(PAGES);
  await phone.answer(refreshConversation(long));
  // Refreshing a session that is fully loaded reads all its pages again, and the prompts shown
  // stay complete.
  deepEqual([counts, shown(), asked(PAGES)], [wanted, prompts(all), Math.ceil(all / page)]);
  say(`a session of ${all} messages comes in ${counts.length} pages, and is read again in as many`);

  return long;
}

async function keepsSixteenInMind({ clock, phone }: Household, { say }: Stage) {
  const { conversations, setActiveSession, refreshConversation, primeSessionFromCache } = phone.state();
  const ids = conversations
    .filter(({ status }) => status === 'idle')
    .slice(20, 37)
    .map(({ id }) => id);
  for (const id of ids) {
    await phone.answer(setActiveSession(id));
    await phone.answer(refreshConversation(id));
  }
  // With no session open, none is held in memory for being the active one.
  await phone.answer(setActiveSession(null));
  await clock.advance(1000);
  // Only what is not in mind is taken from the disk.
  const fromDisk = [];
  for (const id of ids.slice(0, 3)) fromDisk.push(await phone.answer(primeSessionFromCache(id)));
  // True means that the session was read from the disk, false that this was not needed. The first
  // one opened is the one that had to go.
  deepEqual(fromDisk, [true, false, false]);
  say('of 17 opened sessions the first has left the memory, and comes back from the disk');
}

async function takesBackWhatIsRefused({ phone, world }: Household, { say }: Stage) {
  const { patchWorkspaceMeta, currentWorkspacePath } = phone.state();
  // Marks that the computer has accepted come first, so that the refusal below has an earlier
  // state to fall back to.
  await phone.answer(patchWorkspaceMeta(currentWorkspacePath, { pinned: 1, folded: true }));
  const before = phone.state().workspaceMeta;
  const heal = world.faults.add({ method: 'PATCH', path: '/workspace/meta', answer: { status: 500 } });
  const refused = phone.state().patchWorkspaceMeta(currentWorkspacePath, { removed: true });
  // Read before the request is settled, to catch the mark that is set ahead of the computer's
  // answer.
  const meanwhile = phone.state().workspaceMeta;
  equal((await phone.finish(refused))?.status, 'rejected');
  heal();
  // In between, the new mark is added to the two earlier ones; after the refusal just those two
  // remain.
  deepEqual([Object.values(meanwhile), phone.state().workspaceMeta], [[{ pinned: 1, folded: true, removed: true }], before]);
  say('a workspace is marked at once; what the computer refuses is taken back');
}

async function standsWithoutNetwork({ phone, clock, world, restart }: Household, session: string, { say }: Stage) {
  await phone.answer(phone.state().setActiveSession(session));
  await clock.advance(1000);
  // What the phone shows is noted before it is disposed of, as the measure for the next start.
  const { conversations, currentWorkspacePath, workspaceRecents, activeSessionRows } = phone.state();
  const marks = phone.state().workspaceMeta;
  phone.host.dispose();
  world.faults.add({ lose: 'request' });
  // Lost requests stop new calls; breaking the lines ends the connections that are already open.
  world.lines.break();

  const later = restart();
  await clock.advance(50);
  const shown = later.state();
  deepEqual(
    shown.conversations,
    conversations.map((row) => ({ ...row, status: 'idle' })),
  );
  deepEqual([shown.currentWorkspacePath, shown.workspaceRecents, shown.workspaceMeta], [currentWorkspacePath, workspaceRecents, marks]);
  // Not awaited, since no answer can come. The rows must appear within 50 ms from what was kept.
  void shown.setActiveSession(session);
  await clock.advance(50);
  deepEqual(later.state().activeSessionRows, activeSessionRows);
  equal(later.state().activeTailStatus, null);
  say('without a network the next start shows the same list, workspace and session, all at rest');
  later.host.dispose();
}

export const scenario: Scenario = {
  about: 'lists, sessions and workspaces of an older computer: read, marked, kept, and shown without it',
  async run(stage) {
    // Keep this order. The first part loads the list that the others pick from, the second chooses
    // the session shown at the end, and the fourth leaves the workspace marks that the last one
    // compares. The last part must stay last, because it disposes of the phone and leaves the
    // network broken.
    const household = await moveIn();
    await readsTheList(household, stage);
    const session = await readsALongSession(household, stage);
    await keepsSixteenInMind(household, stage);
    await takesBackWhatIsRefused(household, stage);
    await standsWithoutNetwork(household, session, stage);
  },
};
