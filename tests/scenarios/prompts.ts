// What a prompt can meet on its way. The computer's own log is the witness: one request for each thing that the user does, and each
// prompt taken once.
import { deepEqual, equal, ok } from 'node:assert/strict';
import { type Generation, generations } from '../../sandbox/cloud/computers';
import { troubles } from '../../sandbox/wire/troubles';
import { deviceCopy } from '../../src/features/control-plane/core/copy/copy';
import { buildSnapshotOwner } from '../../src/features/control-plane/core/snapshot-owner';
import { composerDraftKey, draftPlace } from '../../src/features/control-plane/prompts/drafts/model/draft-key';
import { heldRowMessageId } from '../../src/features/control-plane/sessions/model/rows/row-cache';
import { OUTBOX_KEY } from '../../src/features/control-plane/storage/content-cache-store';
import { createStorageProcess, type StorageCall } from '../../src/platform/storage-faults';
import { killWhileSending } from '../browser/kill-while-sending';
import { atEveryPoint, flows, troublesOnTheWay } from './prompts/every-point';
import { type Household, moveIn, writeDraft } from './prompts/household';
import type { Scenario, Stage } from './scenario';

/** `generation`: how new the computer's program is. */
type Story = (stage: Stage & { readonly generation: Generation }) => Promise<unknown>;

/**
 * Each story moves into a household of its own, so it may leave faults and unfinished turns
 * behind. The title is told first, so that a failure while moving in already stands under its
 * story.
 */
const enter = ({ say, generation }: Parameters<Story>[0], title: string) => {
  say(`\n${title}`);
  return moveIn(generation);
};

/**
 * Reads the state at the moment of the call, so it has to stand before the next step that changes
 * it. An empty list from shown() is told as “is gone”, and a notice is added only when one is
 * open.
 */
const tell = ({ say }: Stage, { state, shown }: Household, text: string, what = '') => {
  say(
    `  ${what}“${text}” ${shown(text).join(' and ') || 'is gone'}${state().notice === null ? '' : `, and the app says “${state().notice?.text}”`}`,
  );
};

/**
 * Without events and without an answer to its one POST, the phone can learn the truth only by
 * asking the computer. The row must end as there, after a single arrival, with nothing left in the
 * outbox and no notice.
 */
const losesTheReply: Story = async (stage) => {
  const home = await enter(stage, 'The reply is lost, and no event comes either:');
  const { world, state, send, shown, arrivals, taken, saved, session, clock } = home;
  await home.deafen();
  world.faults.add({ method: 'POST', path: '/prompt', times: 1, silent: true });
  const before = clock.monotonic();
  await send('继续');
  await clock.advance(100);
  // The time told includes the 100 ms of the step above, since the clock was read before the send.
  tell(stage, home, '继续', `after ${clock.monotonic() - before} ms `);
  equal(state().conversations.find(({ id }) => id === session)?.status, 'idle');
  deepEqual([shown('继续'), arrivals(), taken('继续'), await saved(), state().notice], [['there'], [1], 1, [], null]);
};

/**
 * The prompt has to be out before anything is cut: its POST leaves in the first second while the
 * reply is held for 60 s. Only then are the reads blocked and the lines broken, which leaves the
 * phone with an open question and no way to settle it.
 */
const saysMuchMeanwhile: Story = async (stage) => {
  const home = await enter(stage, 'The reply is lost, and much is said before the computer can be asked:');
  const { world, send, shown, taken, saved, computer, session, clock } = home;
  world.pace.speed = 50;
  await home.deafen();
  world.faults.add({ method: 'POST', path: '/prompt', times: 1, replyMs: 60_000 });
  const sent = send('继续');
  await clock.advance(1000);
  world.faults.add({ method: 'GET', lose: 'request' });
  world.lines.break();
  await sent;
  deepEqual(shown('继续'), ['unconfirmed']);
  // Thirty messages from another device, a second apart, push the history far past the prompt
  // before the phone may read again.
  for (let left = 30; left > 0; left--) {
    await computer.otherDevice.send(session, '还有呢');
    await clock.advance(1000);
  }
  world.faults.clear();
  world.lines.break();
  await clock.advance(10_000);
  tell(stage, home, '继续', 'once it was asked ');
  // No row is expected here, neither there nor failed: the prompt lies too far back to be shown.
  // What counts is that it was taken once and that the outbox has let go of it.
  deepEqual([shown('继续'), taken('继续'), await saved()], [[], 1, []]);
};

/**
 * Here the request itself is slow and not the reply, so breaking the lines after 1 s stops it
 * before it arrives. The phone cannot tell this from a lost reply, and the row is first
 * unconfirmed, not failed.
 */
const losesTheRequest: Story = async (stage) => {
  const home = await enter(stage, 'The request is lost:');
  const { world, state, send, shown, arrivals, taken, session, clock, finish, requestOf } = home;
  world.faults.add({ method: 'POST', path: '/prompt', times: 1, delayMs: 60_000 });
  const sent = send('继续');
  await clock.advance(1000);
  const heal = world.faults.add({ method: 'GET', lose: 'request' });
  world.lines.break();
  await sent;
  tell(stage, home, '继续', 'while the computer cannot be asked ');
  deepEqual([shown('继续'), arrivals()], [['unconfirmed'], []]);
  // Only the reads are healed here. The broken line makes the phone connect again and ask, and the
  // answer turns unconfirmed into failed.
  heal();
  world.lines.break();
  await clock.advance(5000);
  tell(stage, home, '继续', 'once it was asked ');
  deepEqual([shown('继续'), taken('继续')], [['failed'], 0]);
  // The retry names the request of the failed row, so it goes on with that prompt and leaves one
  // row behind, not two.
  await finish(state().retryFailedPrompt(session, requestOf('继续')));
  await clock.advance(1000);
  deepEqual([shown('继续'), arrivals(), taken('继续')], [['there'], [1], 1]);
};

/**
 * The doubt of the computer lasts 20 s. Meanwhile the phone may ask once for each stretch of
 * connection and must neither send again nor call the prompt failed.
 */
const leavesItOpen: Story = async (stage) => {
  const home = await enter(stage, 'The computer does not know yet whether it has the prompt:');
  const { computer, clock, send, shown, arrivals, taken, saved, world, state, phone } = home;
  computer.engine.turns.doubtNext(20_000);
  let answers = 0;
  // The listener runs at each change of the store, so it compares with the notice before; without
  // that, an unrelated change would count the same notice again.
  phone().host.store.subscribe(({ notice }, before) => {
    if (notice !== before.notice && notice?.text.startsWith('暂时查不到')) answers++;
  });
  await send('继续');
  tell(stage, home, '继续');
  deepEqual([shown('继续'), arrivals()], [['unconfirmed'], [1]]);
  await clock.advance(5000);
  const questions = answers;
  await clock.advance(10_000);
  // Ten more seconds on the same connection bring no further question. Only the break below opens
  // a new stretch, and with it the count goes from 1 to 2.
  equal(answers, questions);
  world.lines.break();
  await clock.advance(3000);
  stage.say(`  the computer was asked ${questions} time in the first stretch of good connection, and ${answers - questions} in the next`);
  deepEqual([questions, answers], [1, 2]);
  await clock.advance(10_000);
  tell(stage, home, '继续', 'after 20 s ');
  deepEqual([shown('继续'), arrivals(), taken('继续'), await saved(), state().notice], [['there'], [1], 1, [], null]);
};

/**
 * Without a history of work the prompt moves from the box into the outbox even though there is no
 * network: the draft counts as safe, the box is empty and one entry is saved. keepsItsText is the
 * counterpart, where the text stays in the box.
 */
const hasNoNetwork: Story = async (stage) => {
  const home = await enter(stage, 'There is no network, and the computer keeps no history of its work:');
  const { phone, world, state, finish, session, shown, saved, taken, clock, requestOf } = home;
  const { draft, isSafe, isThere } = await writeDraft(home, '继续', session);
  phone().networkInfo.set({ type: 'none', connected: false });
  await clock.advance(100);
  // Cleared after the phone has noticed the missing network, so that the 0 below speaks of the
  // send alone.
  world.log.clear();
  await finish(state().sendPrompt(session, '继续', [], draft));
  tell(stage, home, '继续');
  deepEqual([world.log.find().length, shown('继续'), isSafe(), await isThere(), (await saved()).length], [0, ['failed'], true, false, 1]);
  equal(state().notice?.text, '手机当前没有网络，消息未发送，草稿已保留');

  await home.restart();
  phone().networkInfo.set({ type: 'wifi', connected: true });
  await clock.advance(5000);
  await home.open();
  // A start of the app brings the saved prompt back as a failed row and does not send it, although
  // the network is there again. It goes out only with the retry below.
  await finish(state().reinjectOutbox(session));
  tell(stage, home, '继续', 'the app starts again, with a network: ');
  deepEqual([shown('继续'), taken('继续')], [['failed'], 0]);
  await finish(state().retryFailedPrompt(session, requestOf('继续')));
  await clock.advance(1000);
  tell(stage, home, '继续', 'the user sends it: ');
  deepEqual([shown('继续'), taken('继续'), await saved()], [['there'], 1, []]);
};

/**
 * With a history of work the prompt is not accepted without a network: no row and no outbox entry
 * appear, and the text stays in the box. As in hasNoNetwork, the text is in one of the two places,
 * never in both.
 */
const keepsItsText: Story = async (stage) => {
  const home = await enter(stage, 'There is no network:');
  const { phone, state, finish, session, shown, saved, clock } = home;
  const { draft, isSafe, isThere } = await writeDraft(home, '继续', session);
  phone().networkInfo.set({ type: 'none', connected: false });
  await clock.advance(100);
  await finish(state().sendPrompt(session, '继续', [], draft));
  tell(stage, home, '继续');
  deepEqual([shown('继续'), isSafe(), await isThere(), await saved()], [[], false, true, []]);
  equal(state().notice?.text, '手机当前没有网络，消息未发送，草稿已保留');
};

/**
 * The prompt does reach the computer, but each reply is swapped for a well-formed 200 that does
 * not confirm it. Such a reply must not count as a refusal or lead to a second sending: one
 * arrival, and the row is there.
 */
const answersOddly: Story = async (stage) => {
  for (const [what, body] of [
    ['speaks of another prompt', { messageId: 'u_m_1', clientRequestId: 'cr_other' }],
    ['names no message', { status: 'accepted' }],
  ] as const) {
    const home = await enter(stage, `The computer ${what}:`);
    await home.deafen();
    const headers = { 'content-type': 'application/json' };
    // This fault has no limit of times, so a repeated POST would get the same odd reply and show
    // up as a further arrival.
    home.world.faults.add({ method: 'POST', path: '/prompt', instead: { status: 200, headers, body: JSON.stringify(body) } });
    await home.send('继续');
    tell(stage, home, '继续');
    deepEqual([home.shown('继续'), home.arrivals(), await home.saved()], [['there'], [1], []]);
  }
};

/**
 * A clear refusal differs from a lost reply: the row goes straight to failed and carries its own
 * reason. Rows without a reason drop out of the list, so the check also proves that no other row
 * has one.
 */
const refuses: Story = async (stage) => {
  const home = await enter(stage, 'The computer does not take the prompt:');
  home.world.faults.add({ method: 'POST', path: '/prompt', answer: { status: 402 } });
  await home.send('继续');
  const why = home.state().activeSessionRows.flatMap((row) => (row.kind === 'user' ? (row.why ?? []) : []));
  stage.say(`  it stands there with the reason, “${why.join()}”`);
  deepEqual([home.shown('继续'), why], [['failed'], ['余额不足，请充值后重试']]);
};

/**
 * Neither send is awaited. Waiting for the first would hold the second back and hide a wrong
 * order; so the second is written 300 ms later, while the first is still held for 4 s.
 */
const keepsTheOrder: Story = async (stage) => {
  const { world, state, session, clock } = await enter(stage, 'The user sends twice, and the first request is slow:');
  world.faults.add({ method: 'POST', path: '/prompt', times: 1, delayMs: 4000 });
  void state().sendPrompt(session, '先做这个');
  await clock.advance(300);
  void state().sendPrompt(session, '再做那个');
  await clock.advance(9000);
  // The texts are read from the request bodies in the order of the log. A repeated request would
  // make the list longer than two and fail the check.
  const arrived = world.log.find({ method: 'POST', path: /\/prompt$/ }).map(({ body }) => /先做这个|再做那个/.exec(body)?.[0]);
  deepEqual(arrived, ['先做这个', '再做那个']);
  stage.say('  they arrive as they were written');
};

/**
 * Equal words are no proof of an equal prompt. Two drafts that are written one after the other,
 * the second while the first still waits for its reply, must give two prompts.
 */
const sendsTheSameTwice: Story = async (stage) => {
  const home = await enter(stage, 'The user writes the same words twice, and the network is slow:');
  const { world, state, finish, session, shown, taken, clock, saved } = home;
  await home.deafen();
  const heal = world.faults.add({ method: 'POST', path: '/prompt', replyMs: 2000 });
  const sendings = [];
  for (let time = 0; time < 2; time++) {
    const { draft } = await writeDraft(home, '继续', session);
    sendings.push(state().sendPrompt(session, '继续', [], draft));
    await clock.advance(500);
  }
  await finish(Promise.all(sendings));
  heal();
  stage.say(`  both have arrived: ${shown('继续').join(' and ')}`);
  // The second may run already or still stand in the computer's queue, so taken and queued prompts
  // are added up to 2.
  deepEqual(
    [shown('继续').length, taken('继续') + (home.computer.engine.sessions.get(session)?.queue.length ?? 0), await saved()],
    [2, 2, []],
  );

  const off = world.faults.add({ method: 'POST', path: '/prompt', lose: 'request' });
  for (let time = 0; time < 2; time++) {
    // The fault is lifted between the two rounds: the first “再来” is lost, and the second gets
    // through. In the end one row stands for both, and it waits.
    if (time === 1) off();
    const { draft } = await writeDraft(home, '再来', session);
    await finish(state().sendPrompt(session, '再来', [], draft));
    tell(stage, home, '再来', time === 0 ? 'the next is lost: ' : 'written once more: ');
  }
  deepEqual(shown('再来'), ['waits']);
};

/**
 * Both drafts are written before either is sent, which sets this apart from sendsTheSameTwice: it
 * is one text in the box, sent twice, and the computer must take it once.
 */
const findsItInTheBox: Story = async (stage) => {
  const home = await enter(
    stage,
    'The user sends, leaves before the phone has saved it, finds the text still in the box and sends once more:',
  );
  const { state, finish, session, shown, taken, clock, saved } = home;
  const drafts = [await writeDraft(home, '继续', session), await writeDraft(home, '继续', session)];
  await finish(Promise.all(drafts.map(({ draft }) => state().sendPrompt(session, '继续', [], draft))));
  await clock.advance(1000);
  tell(stage, home, '继续');
  deepEqual([shown('继续'), taken('继续'), await saved()], [['there'], 1, []]);
};

/**
 * The reply takes 3 s and the change comes after 0.5 s, so the answer finds the phone at another
 * computer. The saved entry keeps the computer that it was meant for and must not be settled or
 * sent at pc-attic.
 */
const changesTheComputer: Story = async (stage) => {
  const home = await enter(stage, 'The user changes the computer while the reply is on its way:');
  const { world, state, finish, session, clock, saved, arrivals, shown, taken } = home;
  await home.deafen();
  world.faults.add({ method: 'POST', path: '/prompt', replyMs: 3000 });
  const sending = state().sendPrompt(session, '继续');
  await clock.advance(500);
  await finish(state().connectToDevice('pc-attic'));
  await finish(sending);
  await clock.advance(5000);
  const [entry] = await saved();
  stage.say(`  nothing is told, and the prompt waits for its owner, ${entry?.scope?.deviceId}`);
  deepEqual([state().notice, arrivals(), entry?.scope?.deviceId], [null, [1], 'pc-studio']);
  // The slow reply has no limit of times and would otherwise also hold up the way back to
  // pc-studio.
  world.faults.clear();
  await finish(state().connectToDevice('pc-studio'));
  await home.open();
  await finish(state().reinjectOutbox(session));
  tell(stage, home, '继续', 'back at the computer: ');
  deepEqual([shown('继续'), taken('继续'), await saved()], [['there'], 1, []]);
};

const settings = { model: { providerId: 'dedide', modelId: 'tidewater-3' }, thinkingLevel: 'high' };
/**
 * The first message of all these stories. It carries the same model and thinking level with which
 * beginsASession prepares its session ahead, and its text is what taken() counts.
 */
const poem = { text: '写一首诗', attachments: [], ...settings };

/** Where a first message is written. */
const homeDraft = ({ state }: Household) => {
  // Both parts of the address are taken from the present state, so another account, computer or
  // workspace gives another place. The missing session id is what makes it the draft of the home
  // page.
  const { runtimeConfig, accountUser } = state();
  const ownerKey = buildSnapshotOwner({ ...runtimeConfig, accountId: accountUser?.id ?? '' });
  return [ownerKey, composerDraftKey(undefined, runtimeConfig.workspacePath) ?? ''] as const;
};
const atHome = async (home: Household) => (await home.phone().deps.drafts.loadComposerDraft(...homeDraft(home)))?.text;

/**
 * A session that is made ahead must stay out of sight: the computer may have it, but the list on
 * the phone grows only when the message adopts it.
 */
const beginsASession: Story = async (stage) => {
  const home = await enter(stage, 'A session is made ahead, and its first message adopts it:');
  const { world, state, finish, computer, clock, taken, saved } = home;
  const listed = () => state().conversations.length;
  const before = [listed(), computer.engine.sessions.all().length] as const;
  await finish(Promise.resolve(state().prepareConversation(state().runtimeConfig.workspacePath, settings)));
  await clock.advance(1000);
  equal(listed(), before[0]);
  // Not awaited, because the next line has to see the message while its session is still being
  // made.
  void state().startPendingFirstMessage(poem);
  equal(state().pendingFirstMessage?.status, 'creating');
  await clock.advance(1000);
  const [id = '', ...others] = Object.keys(world.log.perRequest({ method: 'POST', path: /\/agent\/sessions$/ }));
  const { status, clientRequestId } = state().pendingFirstMessage ?? {};
  stage.say(`  ${id} has asked for it twice; the message is ${status}`);
  // One request id stands behind all of it: 3 POSTs carry it, and yet the computer has only one
  // session more. A second id in others would mean that the message had asked for a session of its
  // own.
  deepEqual([id, others, world.log.perRequest({ method: 'POST' })[id]], [clientRequestId, [], 3]);
  deepEqual([listed(), computer.engine.sessions.all().length], [before[0] + 1, before[1] + 1]);
  deepEqual([status, taken(poem.text), await saved()], ['ready', 1, []]);
};

/**
 * The request for the session is held for 2 s and the app ends after 0.5 s, so the outbox is the
 * only trace of the message. After the start it is checked and then shown as failed, not sent.
 */
const diesBeforeTheSession: Story = async (stage) => {
  const home = await enter(stage, 'The app ends after a first message was saved, before the computer hears of it:');
  const { world, state, clock, taken, saved, computer, first } = home;
  const before = computer.engine.sessions.all().length;
  const heal = world.faults.add({ method: 'POST', path: '/agent/sessions', delayMs: 2000 });
  void state().startPendingFirstMessage(poem);
  await clock.advance(500);
  deepEqual([first(), (await saved()).length], [['发送中', '排队中', '发送中'], 1]);
  // Healed before the restart, so that the questions of the new app and the later sending are not
  // held up as well.
  heal();
  await home.restart();
  stage.say(`  it is there after the start, and the computer is asked: ${first().join(' → ')}`);
  deepEqual([first(), taken(poem.text)], [['待核对', '发送失败'], 0]);
  void state().startPendingFirstMessage(poem);
  await clock.advance(1000);
  // The two labels from the start have been told already, so slice(2) leaves those that the new
  // sending adds.
  stage.say(`  the user sends it again: ${first().slice(2).join(' → ')}`);
  deepEqual([first().at(-1), taken(poem.text), await saved(), computer.engine.sessions.all().length], ['已送达', 1, [], before + 1]);
};

/**
 * The moment when the request leaves decides. Before it, a withdrawal returns true and the text
 * goes back to the home page; after it, the withdrawal returns false and the message goes on to
 * ready.
 */
const takesItBack: Story = async (stage) => {
  const home = await enter(stage, 'The user takes a first message back, once before and once after its request has left:');
  const { phone, state, finish, clock, saved, arrivals } = home;
  const withdrawn: Promise<boolean>[] = [];
  const stop = phone().host.store.subscribe(({ pendingFirstMessage: first }) => {
    // Waits for the first state in which the message is safely in the outbox, which comes before
    // its request. The withdrawal changes the store and calls this listener again, so the length
    // check keeps it to one.
    if (first?.originalOutboxDurable !== true || withdrawn.length > 0) return;
    withdrawn.push(state().withdrawPendingFirstMessage(first.clientRequestId));
  });
  void state().startPendingFirstMessage(poem);
  await clock.advance(1000);
  stop();
  const [early] = await Promise.all(withdrawn);
  deepEqual([early, state().pendingFirstMessage, await saved(), arrivals(), await atHome(home)], [true, null, [], [], poem.text]);

  home.world.faults.add({ method: 'POST', path: '/agent/sessions', replyMs: 500 });
  void state().startPendingFirstMessage(poem);
  // After 100 ms the request is out, and its reply still needs 400 ms: the withdrawal falls
  // between the two.
  await clock.advance(100);
  const late = await finish(state().withdrawPendingFirstMessage(state().pendingFirstMessage?.clientRequestId ?? ''));
  await clock.advance(2000);
  stage.say(`  ${early ? 'it is gone' : 'it stays'}; ${state().pendingFirstMessage?.status === 'ready' ? 'it is sent' : 'it is gone'}`);
  deepEqual([late?.status === 'fulfilled' && late.value, state().pendingFirstMessage?.status], [false, 'ready']);
};

/**
 * The read of the work history takes 500 ms and the user leaves after 100 ms, so the send is still
 * preparing when the active session and the workspace change. It must keep to the session that it
 * was given.
 */
const leavesAtOnce: Story = async (stage) => {
  const home = await enter(stage, 'The user sends and is off to another workspace, while the phone still reads what has happened there:');
  const { world, state, finish, session, clock, taken, saved } = home;
  world.faults.add({ path: 'mobile-work-batch-v1', delayMs: 500 });
  const sending = state().sendPrompt(session, '继续');
  await clock.advance(100);
  await finish(state().setActiveSession(null));
  await finish(state().selectWorkspaceDirectory(state().workspaceRecents.at(-1) ?? ''));
  await finish(sending);
  stage.say(`  the computer has it ${taken('继续')} time`);
  deepEqual([taken('继续'), await saved(), state().notice], [1, [], null]);
};

/**
 * The read of the work history never ends in an answer. The send has to give up before anything is
 * saved or posted and must leave the box as it was.
 */
const cannotAlign: Story = async (stage) => {
  const home = await enter(stage, "The history of the computer's work cannot be read:");
  const { world, state, finish, session, shown, saved, arrivals, taken } = home;
  const { draft, isSafe, isThere } = await writeDraft(home, '继续 ', session);
  const heal = world.faults.add({ path: 'mobile-work-batch-v1', silent: true });
  await finish(state().sendPrompt(session, '继续 ', [], draft));
  tell(stage, home, '继续');
  deepEqual([shown('继续'), isSafe(), await isThere(), await saved(), arrivals()], [[], false, true, [], []]);
  heal();
  const { draft: changed, isThere: isLeft } = await writeDraft(home, '继续吧', session);
  await finish(state().sendPrompt(session, '继续吧', [], changed));
  await home.open();
  // Opening the session and going through the outbox would bring the old text back if any trace of
  // it had been kept. It stays at 0, and only the changed text is taken.
  await finish(state().reinjectOutbox(session));
  tell(stage, home, '继续吧', 'the user changes the text and sends it: ');
  deepEqual([await isLeft(), taken('继续'), taken('继续吧'), shown('继续吧'), await saved()], [false, 0, 1, ['there'], []]);
};

/**
 * The two presses must not look like unrelated stops. The second is sent while the first may still
 * be open and names it, so that the computer can tell their order.
 */
const stopsTwice: Story = async (stage) => {
  const home = await enter(stage, 'The user stops a turn twice within 100 ms:');
  const { world, state, send, session, clock, finish } = home;
  await send('写长一点');
  await clock.advance(1000);
  // Cleared so that the list of aborts below holds these two presses alone; others catches a
  // third.
  world.log.clear();
  const stops = [state().stopGeneration(session)];
  await clock.advance(100);
  stops.push(state().stopGeneration(session));
  await finish(Promise.all(stops));
  const [one, two, ...others] = world.log
    .find({ method: 'POST', path: '/abort' })
    .map(({ body }) => JSON.parse(body) as Record<string, unknown>);
  stage.say(`  the second names the first: ${String(two?.['afterStopActionId'])}`);
  deepEqual([two?.['afterStopActionId'], others], [one?.['stopActionId'], []]);
  const episode = state().stopEpisodeBySessionId[session];
  // This reply describes a state with nothing stopped, epoch 0 and count 0. It must not overwrite
  // the episode that the phone already knows, though the request itself is over and its counter
  // returns to 0.
  world.faults.add({
    path: '/abort',
    instead: { status: 200, headers: { 'content-type': 'application/json' }, body: '{"stop":{"epoch":0,"count":0,"phase":"idle"}}' },
  });
  await finish(state().stopGeneration(session));
  deepEqual([state().stopEpisodeBySessionId[session], state().stopRequestsBySessionId[session]], [episode, 0]);
};

const isAsked: Story = async (stage) => {
  const home = await enter(stage, 'The computer asks something, and an answer comes too late or not at all:');
  const { world, state, send, session, clock, finish, computer } = home;
  const permission = () => state().pendingPermissionsByConversation[session]?.[0];
  const question = () => state().pendingQuestionsByConversation[session]?.[0];
  // Looks every 100 ms and gives back the time that it took. It does not fail after 60 s, so
  // callers that care have to check the number. Anything but undefined counts as there, which is
  // why the end of a turn is awaited with “over”.
  const until = async (isThere: () => unknown) => {
    const since = clock.monotonic();
    while (isThere() === undefined && clock.monotonic() - since < 60_000) await clock.advance(100);
    return clock.monotonic() - since;
  };
  const told: string[] = [];
  const hear = (text: string) => void told.push(text);

  await send('删除缓存');
  await until(permission);
  // A 404 for the answer tells the user that the request is void, yet the computer still has it.
  // The permission therefore has to come back within a second, and the second answer goes through
  // without a word.
  const isGone = world.faults.add(troubles.refuse('/agent/permissions/', 404, 'request_not_found'));
  await finish(state().respondToPermission(session, permission()?.id ?? '', 'once', hear));
  isGone();
  ok((await until(permission)) < 1000);
  await finish(state().respondToPermission(session, permission()?.id ?? '', 'once', hear));
  await until(() => (computer.engine.sessions.get(session)?.busy === true ? undefined : 'over'));

  await send('每一种问题');
  // Permissions may come before the first question, and the turn does not go on without an answer,
  // so they are granted until a question is open.
  while (question() === undefined) {
    await until(() => permission() ?? question());
    if (permission() !== undefined) await finish(state().respondToPermission(session, permission()?.id ?? '', 'once', hear));
  }
  // Two requests about questions fail with 500, so the phone cannot know what became of its
  // rejection. It says so, and the question has to return in less than 4 s.
  const heal = world.faults.add(troubles.refuse('/agent/questions', 500, 'busy', 2));
  await finish(state().rejectQuestion(session, question()?.id ?? '', hear));
  heal();
  const hidden = await until(question);
  stage.say(`  “${told.join('” “')}”: the permission is there again at once, the question as soon as it can be read`);
  deepEqual(told, ['该审批请求已失效（会话已停止）', deviceCopy().outcome.unknown]);
  ok(hidden < 4000);

  const asked: string[] = [];
  // From here on the log holds only the answers of the loop below, without the refused rejection
  // above.
  world.log.clear();
  // Plays the turn to its end: permissions are granted, questions are rejected, and only one with
  // several choices and no nativeAsk gets a real answer of two pages.
  while (computer.engine.sessions.get(session)?.busy === true) {
    await clock.advance(100);
    if (permission() !== undefined) await finish(state().respondToPermission(session, permission()?.id ?? '', 'once', hear));
    const open = question();
    if (open === undefined) continue;
    const [first] = open.questions;
    asked.push(first?.header ?? '');
    if (first?.multiple === true && open.nativeAsk === undefined)
      await finish(state().respondToQuestionMulti(session, open.id, ['首页', '关于我们'], hear));
    else await finish(state().rejectQuestion(session, open.id, hear));
  }
  const several = '哪些页面一起更新？';
  // Empty answers, as rejections leave them, are filtered out. What remains shows that one answer
  // of the user went out as three, two pages and the closing choice, while the question was put to
  // the user once.
  const answers = world.log
    .find({ method: 'POST', path: '/agent/questions/' })
    .map(({ body }) => (JSON.parse(body) as { answer: unknown }).answer);
  stage.say(`  “${several}” is asked once, and answered with ${answers.filter(Boolean).join(', ')}`);
  deepEqual(
    [asked.filter((title) => title.includes(several)), answers.filter(Boolean)],
    [[several], ['首页', '关于我们', '✔ Done selecting']],
  );
};

/**
 * The slow pace keeps the turn of the other device running, so the prompt has to queue behind it.
 * The restart of the engine throws the queue away; the phone must notice this, mark the row as
 * failed and keep the entry for a retry.
 */
const losesItsQueue: Story = async (stage) => {
  const home = await enter(stage, 'A prompt waits at the computer, whose program starts anew:');
  const { world, state, clock, finish, session, shown, requestOf, taken, saved } = home;
  world.pace.speed = 0.2;
  await home.computer.otherDevice.send(session, '一起查一下');
  await clock.advance(2000);
  await home.send('别忘了写测试');
  home.computer.engine.restart();
  await clock.advance(10_000);
  tell(stage, home, '别忘了写测试');
  deepEqual([shown('别忘了写测试'), (await saved()).length], [['failed'], 1]);
  await home.restart();
  // The outbox is read again before the session is opened, and the failed row with its request has
  // to come through both.
  await finish(state().reinjectOutbox(session));
  await home.open();
  await finish(state().retryFailedPrompt(session, requestOf('别忘了写测试')));
  await clock.advance(3000);
  tell(stage, home, '别忘了写测试', 'sent again, also after the next start of the app: ');
  deepEqual([shown('别忘了写测试'), taken('别忘了写测试'), await saved()], [['there'], 1, []]);

  await home.send('再等一下');
  equal((await saved()).length, 1);
  await finish(state().setActiveSession(null));
  home.phone().host.dispose();
  // With the app closed, the pace rises from 0.2 to 50, so the waiting prompt gets its turn
  // unseen. Sixty more messages and a second restart then bury it in the history.
  world.pace.speed = 50;
  await clock.advance(60_000);
  for (let left = 60; left > 0; left--) {
    await home.computer.otherDevice.send(session, '还有呢');
    await clock.advance(1000);
  }
  home.computer.engine.restart();
  await home.restart();
  await clock.advance(5000);
  stage.say('  another has its turn while the app is closed, and much follows: the phone lets go of it without opening the session');
  // The session was not opened after this start. The outbox has to be cleared by the app's own
  // questions, and the prompt must not run a second time.
  deepEqual([taken('再等一下'), await saved()], [1, []]);
};

/**
 * The hardest moment for the outbox: the phone knows that the prompt is queued and has saved that,
 * but has seen nothing more when it ends.
 */
const losesItsQueueUnseen: Story = async (stage) => {
  const home = await enter(
    stage,
    'A prompt is sent right after a start and waits; the app ends within a moment, and the program starts anew:',
  );
  const { world, state, clock, finish, session, shown, taken, computer } = home;
  world.pace.speed = 0.05;
  await computer.otherDevice.send(session, '一起查一下');
  await clock.advance(1000);
  // A fault without path or method slows down all requests by 200 ms, so that the prompt is sent
  // while the start is still under way, 50 ms after it.
  const heal = world.faults.add({ delayMs: 200 });
  await home.restart(undefined, 50);
  void state().sendPrompt(session, '别忘了写测试');
  // Steps until the saved entry itself says queued; the state in memory would not survive the kill
  // that follows. The loop has no limit of its own.
  while ((await home.saved())[0]?.ack?.status !== 'queued') await clock.advance(50);
  heal();
  home.phone().host.dispose();
  // The program forgets what it had, so a queued mark alone must not keep the row waiting for
  // ever. It turns to failed, and nothing is sent without the user.
  computer.engine.restart({ forgets: true });
  await home.restart();
  await home.open();
  await finish(state().reinjectOutbox(session));
  await clock.advance(3000);
  tell(stage, home, '别忘了写测试');
  deepEqual([shown('别忘了写测试'), taken('别忘了写测试')], [['failed'], 0]);
};

/**
 * One prompt runs and one waits when the program is replaced, and each pair of kinds is tried in a
 * new household. The running prompt stands in the history and stays there; the waiting one is lost
 * with the queue.
 */
const meetsAnotherProgram: Story = async (stage) => {
  for (const next of generations.filter((one) => one !== stage.generation)) {
    const home = await enter(stage, `A prompt waits, and a program of the ${next} kind takes the place of the computer's:`);
    const { world, state, clock, finish, session, send, shown, requestOf, taken, saved, computer } = home;
    world.pace.speed = 0.2;
    await send('一起查一下');
    await clock.advance(2000);
    await send('别忘了写测试');
    computer.replaceProgram(next);
    world.pace.speed = 50;
    await clock.advance(20_000);
    tell(stage, home, '别忘了写测试');
    deepEqual([shown('一起查一下'), shown('别忘了写测试'), (await saved()).length], [['there'], ['failed'], 1]);
    await finish(state().retryFailedPrompt(session, requestOf('别忘了写测试')));
    await clock.advance(3000);
    // The retry is not enough as proof: the phone must also have learned to speak with the new
    // program, so a plain prompt and a first message follow. Each of the four texts is taken once.
    await send('继续');
    void state().startPendingFirstMessage(poem);
    await clock.advance(5000);
    stage.say('  sent again it is there, and so are the next one and the first message of a new session');
    deepEqual([shown('别忘了写测试'), shown('继续'), state().pendingFirstMessage?.status], [['there'], ['there'], 'ready']);
    deepEqual([...['一起查一下', '别忘了写测试', '继续', poem.text].map(taken), await saved()], [1, 1, 1, 1, []]);
  }
};

/**
 * With neither reply nor event, the read of the session has to supply the proof. When the prompt
 * is found there, its outbox entry and any notice have to go.
 */
const isFoundByReading: Story = async (stage) => {
  const home = await enter(stage, 'The reply is lost and no event comes, but the session is read:');
  const { world, state, clock, finish, session, shown, saved } = home;
  await home.deafen();
  world.faults.add({ method: 'POST', path: '/prompt', times: 1, silent: true });
  await home.send('继续');
  world.faults.clear();
  await clock.advance(50_000);
  await finish(state().refreshConversation(session));
  tell(stage, home, '继续');
  deepEqual([shown('继续'), await saved(), state().notice], [['there'], [], null]);

  world.faults.add({ method: 'POST', path: '/prompt', times: 1, lose: 'request' });
  await home.send('好的');
  equal((await saved()).length, 1);
  // A prompt that was never confirmed belongs to its session. Its entry must not outlive the
  // deletion, or a later start would offer a retry for a session that is gone.
  await finish(state().deleteSession(session));
  await clock.advance(1000);
  stage.say('  the next is lost, and goes with its session');
  deepEqual(await saved(), []);
};

/**
 * Unlike leavesItOpen, the doubt does not end by itself: 1e9 ms are more than eleven days. Only
 * the restart, which forgets both prompts, allows a clear no.
 */
const isForgotten: Story = async (stage) => {
  const home = await enter(stage, 'The computer does not know whether it has a prompt, and its program starts anew:');
  const { state, clock, shown, taken, computer } = home;
  computer.engine.turns.doubtNext(1e9);
  await home.send('继续');
  // Set a second time, since the doubt is for the next prompt and the one above has used it up.
  computer.engine.turns.doubtNext(1e9);
  void state().startPendingFirstMessage(poem);
  await clock.advance(2000);
  deepEqual([shown('继续'), state().pendingFirstMessage?.status], [['unconfirmed'], 'unconfirmed']);
  computer.engine.restart({ forgets: true });
  await clock.advance(20_000);
  tell(stage, home, '继续', 'asked after, ');
  // Unconfirmed may become failed only now that the computer can deny having them. Before that, a
  // retry could have run the prompt twice.
  deepEqual([shown('继续'), state().pendingFirstMessage?.status], [['failed'], 'error']);
  void state().startPendingFirstMessage(poem);
  await clock.advance(2000);
  deepEqual([state().pendingFirstMessage?.status, taken(poem.text)], ['ready', 1]);
};

/**
 * The session is made but its prompt is lost, so the text goes back to the home page and leaves
 * the outbox. Two things can follow, and in both the poem must be taken exactly once.
 */
const failsAtFirst: Story = async (stage) => {
  for (const [what, after] of [
    ['its empty session is deleted', ({ state, finish }: Household, id: string) => finish(state().deleteSession(id))],
    [
      'it arrives after all',
      ({ state, computer }: Household, id: string) =>
        computer.engine.turns.send(id, { text: poem.text, clientRequestId: state().pendingFirstMessage?.clientRequestId ?? '' }),
    ],
  ] as const) {
    const home = await enter(stage, `A first message is lost on its way, and then ${what}:`);
    const { world, state, clock, saved, taken } = home;
    world.faults.add({ method: 'POST', path: '/prompt', lose: 'request', times: 1 });
    void state().startPendingFirstMessage(poem);
    await clock.advance(7000);
    const { status, sessionId = '' } = state().pendingFirstMessage ?? {};
    deepEqual([status, await atHome(home), await saved()], ['error', poem.text, []]);
    await after(home, sessionId);
    await clock.advance(2000);
    // If the session was deleted, nothing has been taken and the user sends again. If the prompt
    // arrived late under its old request id, the phone has to recognise it, and the copy on the
    // home page must be gone.
    if (taken(poem.text) === 0) {
      void state().startPendingFirstMessage(poem);
      await clock.advance(2000);
    } else equal(await atHome(home), undefined);
    stage.say(`  its text was back on the home page; in the end it is ${state().pendingFirstMessage?.status}, once`);
    deepEqual([state().pendingFirstMessage?.status, taken(poem.text), await saved()], ['ready', 1, []]);
  }
};

/**
 * Giving the text back takes two writes, first the draft and then the outbox without the entry.
 * The second one fails here, so for a while the text is in both places, and that must not lead to
 * two sendings.
 */
const cannotGiveItBack: Story = async (stage) => {
  const home = await enter(stage, 'A first message is lost on its way, and storage fails while its text goes back to the home page:');
  const { world, state, clock, saved, taken, restart, open } = home;
  let last = '';
  let fails = 1;
  const refuse = ({ kind, key }: StorageCall) => {
    // The list of sessions is saved at any time.
    if (kind === 'read' || key.startsWith('orvo.mobile.snapshot')) return undefined;
    // Matches the write of the outbox that comes directly after the write of a draft. The counter
    // goes down only for such a write, so the first one fails, and later ones pass since 1 has
    // become 0.
    const isGivenBack = key === OUTBOX_KEY && last.startsWith('orvo.mobile.draft.');
    last = key;
    return isGivenBack && fails-- > 0 ? 'fail' : undefined;
  };
  await restart(createStorageProcess(refuse));
  await open();
  world.faults.add({ method: 'POST', path: '/prompt', lose: 'request', times: 1 });
  void state().startPendingFirstMessage(poem);
  await clock.advance(2000);
  deepEqual([state().pendingFirstMessage?.status, await atHome(home), (await saved()).length], ['error', poem.text, 1]);
  void state().startPendingFirstMessage(poem);
  await clock.advance(2000);
  stage.say(`  sent again as it was saved it is ${state().pendingFirstMessage?.status}, once, and no longer on the home page`);
  deepEqual([state().pendingFirstMessage?.status, taken(poem.text), await atHome(home), await saved()], ['ready', 1, undefined, []]);
};

/**
 * The home page holds broken JSON, so the text cannot safely be put there. The entry stays in the
 * outbox instead, and the next sending works from it.
 */
const cannotReadHome: Story = async (stage) => {
  const home = await enter(stage, 'A first message is lost on its way, and what is written on the home page cannot be read:');
  const { world, state, clock, saved, taken, texts } = home;
  texts.set(draftPlace(...homeDraft(home)), '{"schema"');
  world.faults.add({ method: 'POST', path: '/prompt', lose: 'request', times: 1 });
  void state().startPendingFirstMessage(poem);
  await clock.advance(2000);
  deepEqual([state().pendingFirstMessage?.status, (await saved()).length], ['error', 1]);
  void state().startPendingFirstMessage(poem);
  await clock.advance(2000);
  stage.say(`  sent again as it was saved it is ${state().pendingFirstMessage?.status}`);
  deepEqual([state().pendingFirstMessage?.status, taken(poem.text), await saved()], ['ready', 1, []]);
};

/**
 * As long as the outbox cannot be read, nothing may be sent, because the prompt could not be saved
 * first. The text stays in the box, and the same draft goes through once mendOutbox has run.
 */
const cannotReadWhatIsSaved: Story = async (stage) => {
  const home = await enter(stage, 'The list of saved prompts is damaged:');
  const { texts, state, finish, session, taken } = home;
  texts.set(OUTBOX_KEY, '[{"sessionId"');
  const { draft, isThere } = await writeDraft(home, '继续', session);
  await finish(state().sendPrompt(session, '继续', [], draft));
  tell(stage, home, '继续');
  deepEqual([await isThere(), taken('继续')], [true, 0]);
  await finish(state().mendOutbox());
  await finish(state().sendPrompt(session, '继续', [], draft));
  tell(stage, home, '继续', 'the user has it read again, and sends: ');
  deepEqual([await isThere(), taken('继续')], [false, 1]);
};

/**
 * The waiting prompt comes from the computer and not from the phone, so it shows as a held row,
 * and its message id has to be taken from the id of that row.
 */
const waitsInTheQueue: Story = async (stage) => {
  const home = await enter(stage, 'A prompt waits behind a running turn:');
  const { world, state, send, session, clock, finish, saved, computer } = home;
  await send('写长一点');
  await clock.advance(300);
  computer.engine.turns.send(session, { text: '再短一点', clientRequestId: 'pc_1', queue: 'followUp' });
  await clock.advance(300);
  const held = state().activeSessionRows.find((row) => row.kind === 'held');
  const id = heldRowMessageId(held?.id ?? '') ?? '';
  // A bare 204 says nothing about what was taken back, so the phone must not treat it as success.
  // The recall has to reject, and the held row stays for the true recall below.
  const heal = world.faults.add({ method: 'DELETE', path: '/queue/', times: 1, answer: { status: 204 } });
  const silent = await finish(state().recallQueuedMessage(session, id));
  heal();
  // The turn before it is still running, so the computer answers the wish to go on with a 409.
  const busy = await finish(state().drainQueuedMessages(session));
  const reasons = [silent, busy].map((outcome) => (outcome?.status === 'rejected' ? (outcome.reason as Error).message : 'done'));
  await finish(state().recallQueuedMessage(session, id));
  await clock.advance(300);
  stage.say(`  taken back without a word: ${reasons[0]}; asked to go on: ${reasons[1]}; then taken back`);
  equal(reasons[0], 'recall_not_confirmed');
  ok(reasons[1]?.includes('409'));
  deepEqual([state().activeSessionRows.some((row) => row.kind === 'held'), await saved()], [false, []]);
};

/**
 * Follows the rows through changes that rewrite the history. A prompt may change from waits to
 * there, but it must not appear twice or under the words of another.
 */
const goesAndComesBack: Story = async (stage) => {
  const home = await enter(stage, 'Prompts wait for each other, all is stopped, a turn fails, and another device goes back:');
  const { world, state, send, session, clock, finish, shown, computer } = home;
  const texts = ['写长一点', '再短一点', '再加一段'];
  for (const text of texts) await send(text);
  await clock.advance(300);
  // Taken down before the stops, because the check below compares both moments at once.
  const waiting = texts.map(shown);
  // The first prompt runs and two wait behind it. Two presses, each with a second after it, are
  // enough for all three to stand there as prompts that had their turn.
  for (const _press of [1, 2]) {
    await finish(state().stopGeneration(session));
    await clock.advance(1000);
  }
  deepEqual([waiting, texts.map(shown)], [[['there'], ['waits'], ['waits']], texts.map(() => ['there'])]);
  stage.say('  each stands there once, in its own words, while it waits and when it had its turn');

  await send('失败');
  await clock.advance(10_000);
  // Cleared so that the single arrival belongs to the retry and not to the prompts before it.
  world.log.clear();
  deepEqual(
    [await finish(state().retryFailedTurn(session, () => undefined)), home.arrivals()],
    [{ status: 'fulfilled', value: 'accepted' }, [1]],
  );
  await clock.advance(10_000);
  stage.say('  the failed turn is tried again');

  const { items } = computer.engine.sessions.pen(session).read();
  const first = items.findIndex(({ message }) => message.parts.some(({ text }) => text === '再短一点'));
  // Removes the message with “再短一点” and all that follows it, so after the refresh only the first
  // text may be left on the phone.
  const goBack = items.slice(first).map(({ message }) => message.id);
  computer.engine.sessions.pen(session).change({}, [], goBack);
  await clock.advance(1000);
  await finish(state().refreshConversation(session));
  stage.say('  what was taken back there is gone here');
  deepEqual([...texts, '失败'].map(shown), [['there'], [], [], []]);
};

/**
 * The keys are the words by which a single story can be chosen, so a renamed function also changes
 * its word. The stories run in this order, and one that is not listed here does not run.
 */
const stories = {
  losesTheReply,
  saysMuchMeanwhile,
  losesTheRequest,
  leavesItOpen,
  hasNoNetwork,
  keepsItsText,
  answersOddly,
  refuses,
  keepsTheOrder,
  sendsTheSameTwice,
  findsItInTheBox,
  changesTheComputer,
  beginsASession,
  diesBeforeTheSession,
  takesItBack,
  leavesAtOnce,
  cannotAlign,
  losesItsQueue,
  losesItsQueueUnseen,
  meetsAnotherProgram,
  isFoundByReading,
  isForgotten,
  failsAtFirst,
  cannotGiveItBack,
  cannotReadHome,
  cannotReadWhatIsSaved,
  stopsTwice,
  isAsked,
  waitsInTheQueue,
  goesAndComesBack,
};
/** What goes with a history of its work, which only the newest computers keep; and without one. */
const withHistory: readonly Story[] = [keepsItsText, leavesAtOnce, cannotAlign];
/**
 * A story that appears in neither list runs for all generations. The lists are compared by
 * function, so an entry has to be the same function as in stories.
 */
const withoutHistory: readonly Story[] = [hasNoNetwork];

export const scenario: Scenario = {
  about: 'prompts that meet trouble on their way: each is on the phone or with the computer, and never sent twice by itself',
  async run(stage) {
    const { say, words } = stage;
    for (const generation of generations) {
      say(`\n\nA computer of the ${generation} kind`);
      // Holds what is left out, not what is run: the modern computer skips hasNoNetwork, and the
      // older ones skip the three that need a history of work.
      const others = generation === 'modern' ? withoutHistory : withHistory;
      // Without words all fitting stories run. The words “kills” and “everywhere” are no names of
      // stories, so with them this loop prints only the headings, and the branches below do the
      // work.
      for (const [name, story] of Object.entries(stories))
        if ((words.length === 0 || words.includes(name)) && !others.includes(story)) await story({ ...stage, generation });
    }
    if (words.length === 0)
      say('\n“everywhere” behind the name lets each trouble meet a prompt at every point; “kills 25” kills a browser while it sends');
    if (words[0] === 'kills') say(JSON.stringify(await killWhileSending(Number(words[1]))));
    if (words[0] !== 'everywhere') return;
    for (const generation of generations)
      for (const flow of flows)
        for (const trouble of troublesOnTheWay) {
          // The flows and troubles are crossed with each generation and run one after the other.
          // The result is only the number of points tried; a broken promise has to surface as a
          // rejection, which ends the run.
          const points = await atEveryPoint(flow, trouble, generation);
          say(`${generation} computer, ${flow}: ${trouble.name}, at each of ${points} points: as promised`);
        }
  },
};
