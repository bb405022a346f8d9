// From an idea to a session: what is written on the home page starts one session with one prompt, whatever the connection does.
import { deepEqual, equal } from 'node:assert/strict';
import { fieldsOf } from '../../lib/json';
import { type Generation, generations } from '../../sandbox/cloud/computers';
import { canSend, homeStateOf } from '../../src/components/home/home-state';
import { firstMessageOf } from '../../src/components/home/send-first';
import type { DraftHandoff } from '../../src/features/control-plane/prompts/model/draft-handoff';
import { connectedPhone } from '../whole-phone';
import type { Scenario, Stage } from './scenario';

/**
 * Sessions are searched for a message part that equals this text exactly, so it must not occur in
 * the sandbox's own conversations.
 */
const TEXT = '给新到的灯笼写文案';
/**
 * Serves as the path of a fault and as the source of a regular expression for the log.
 */
const HERE = '/agent/sysapp/model-selection/workspace';

/** `generation`: how new the computer's program is. */
type Place = Stage & { readonly generation: Generation };

/** A phone whose home page is looked at. */
async function lookAtHome({ say, generation }: Place, title: string, isNew = true) {
  // Sets up one story: a phone of its own, connected to a computer of the given generation, and
  // helpers that do by hand what page and composer do. A story normally saves and hands over the
  // text with handOver, passes the result to send, advances the clock, and then compares look(),
  // written() and onComputer().
  say(`\n${title}`);
  const home = await connectedPhone({ generation });
  const { phone, clock, world, computer } = home;
  const state = phone.state;
  await clock.advance(2000);
  // Sessions are counted before the page does anything, so one that is prepared ahead counts as
  // new.
  const before = computer.engine.sessions.all().length;
  const look = () => homeStateOf(state());
  /** What the page does while it is seen. */
  const refresh = async () => {
    // First the default model, then a session prepared with it. Without a confirmed selection
    // there is nothing to prepare with, and while a first message is pending a second session must
    // not be started.
    await phone.finish(state().refreshHomeModel());
    const { selection, workspace } = look();
    if (selection !== null && state().pendingFirstMessage === null)
      await phone.finish(
        Promise.resolve(state().prepareConversation(workspace, { model: selection.model, thinkingLevel: selection.thinkingLevel ?? null })),
      );
  };
  // Stories that pass false load the model themselves and get no session made ahead. The session
  // is then first asked for when the message is sent, which is where they put their faults.
  if (isNew) await refresh();
  // Fixed from here on, as a draft belongs to the workspace it was written for. If the workspace
  // changes later, look() follows and this does not; meetsOthers depends on that.
  const { draft } = look();
  /** What the composer does: the draft is saved, and handed over with the prompt. */
  const handOver = async (text: string): Promise<DraftHandoff> => {
    // The selection is read at each hand-over and travels with the text, so sending can notice
    // that the model has changed since.
    const { selection } = look();
    if (draft === null || selection === null) throw new Error('nothing to write for');
    const content = { text, attachments: [], selection: { start: 0, end: 0 }, draftSelection: selection };
    // Saved first, then handed over with the same content, so that the handoff refers to a draft
    // that is in storage.
    await phone.finish(phone.deps.drafts.saveComposerDraft(draft.ownerKey, draft.key, content));
    return phone.answer(phone.deps.drafts.prepareDraftHandoff(draft.ownerKey, draft.key, content));
  };
  return {
    ...home,
    say,
    state,
    look,
    refresh,
    handOver,
    /** What stands in the composer. */
    written: async () => (draft === null ? undefined : (await phone.deps.drafts.loadComposerDraft(draft.ownerKey, draft.key))?.text),
    /** Answers what the user is told when it is refused. */
    async send(text: string, handoff?: DraftHandoff) {
      // A refusal can come in two ways: thrown at once while the message is put together, or as a
      // rejected promise later. Both become the text that the user would read; everything else
      // counts as 'taken'.
      try {
        const safe = state().startPendingFirstMessage(firstMessageOf({ text, attachments: [], handoff }, look(), draft));
        const outcome = await phone.finish(Promise.resolve(safe));
        return outcome?.status === 'rejected' ? String(fieldsOf(outcome.reason)['message'] ?? outcome.reason) : 'taken';
      } catch (error) {
        return (error as Error).message;
      }
    },
    /** How many sessions there are more, and how often the text stands in them. */
    onComputer() {
      // Answers [new sessions, times the text was found]. [1, 1] is the goal: a second session or
      // a prompt sent twice would each raise one of the numbers. Older sessions are searched too,
      // so a message that went astray is counted.
      const sessions = computer.engine.sessions.all();
      const said = sessions.flatMap(({ items }) => items.filter(({ message }) => message.parts.some(({ text }) => text === TEXT)));
      return [sessions.length - before, said.length];
    },
    // The pattern is open at its end and so covers both the making of a session and the prompts
    // sent to one.
    requests: () => world.log.find({ method: 'POST', path: /^\/agent\/sessions/ }),
  };
}

async function startsASession(stage: Place) {
  const { say, look, state, send, handOver, requests, onComputer, clock } = await lookAtHome(
    stage,
    'Home is looked at, and a message sent:',
  );
  const { selection, modelLabel } = look();
  say(`  the computer keeps nothing for the workspace: its own default is ${modelLabel}, ${selection?.thinkingLevel}`);
  // Revision 0 stands for a workspace for which no default has been saved yet.
  equal(state().homeDefault.revision, 0);
  await send(TEXT, await handOver(TEXT));
  await clock.advance(1000);
  const sent = requests().map(({ body }) => fieldsOf(JSON.parse(body)));
  // One id across the requests is what lets the computer see them as the same first message.
  deepEqual(new Set(sent.map((request) => request['clientRequestId'])).size, 1);
  // Only the request made ahead is marked as prepared. The two that follow, for the session and
  // for its prompt, are not, and still there is just one session.
  deepEqual(
    [sent.map((request) => request['prepared'] === true), onComputer()],
    [
      [true, false, false],
      [1, 1],
    ],
  );
  say('  the session was made ahead, asked for with the message, and has its prompt: three requests under one id');
}

async function hasNoNetwork(stage: Place) {
  const { say, look, state, send, handOver, written, requests, onComputer, phone, clock, world } = await lookAtHome(
    stage,
    'There is no network when it is sent:',
    false,
  );
  await phone.finish(state().refreshHomeModel());
  // From here on the log shows only what the attempts to send cause.
  world.log.clear();
  phone.networkInfo.set({ type: 'none', connected: false });
  await clock.advance(100);
  await send(TEXT, await handOver(TEXT));
  await clock.advance(3000);
  const { message } = look();
  deepEqual([message?.fate, await written(), requests().length], ['failed', TEXT, 0]);
  say(`  nothing has left the phone, and the text is back where it was written: “${message?.pending.error}”`);
  phone.networkInfo.set({ type: 'wifi', connected: true });
  await clock.advance(10_000);
  await send(TEXT, await handOver(TEXT));
  await clock.advance(3000);
  const ids = new Set(requests().map(({ body }) => fieldsOf(JSON.parse(body))['clientRequestId']));
  // The second attempt carries the id that the failed one was given, and once it has arrived the
  // stored draft is gone.
  deepEqual([ids, onComputer(), await written()], [new Set([message?.pending.clientRequestId]), [1, 1], undefined]);
  say('  as it was, it goes out under its own id');
}

async function changesNetworks(stage: Place) {
  const { say, send, handOver, onComputer, phone, clock } = await lookAtHome(stage, 'The phone leaves its Wi-Fi behind meanwhile:');
  const draft = await handOver(TEXT);
  phone.networkInfo.set({ type: 'none', connected: false });
  // The new network comes after 1 s, while the message is already waiting. Nothing sends it again,
  // so the one attempt has to outlast the gap.
  clock.schedule(() => {
    phone.networkInfo.set({ type: 'cellular', connected: true });
  }, 1000);
  await clock.settle();
  await send(TEXT, draft);
  await clock.advance(4000);
  deepEqual(onComputer(), [1, 1]);
  say('  it goes out over the next network');
}

async function isRefused(stage: Place) {
  // One refusal of the session and two of the prompt. Each gets a new phone, so that no case
  // inherits the pending message of another.
  for (const [path, status, body] of [
    ['/agent/sessions', 400, '{"error":{"code":"model_unavailable","message":"模型已下架"}}'],
    ['/prompt', 413, '{"error":{"code":"too_large"}}'],
    ['/prompt', 404, '{"error":{"code":"session.not_found"}}'],
  ] as const) {
    const { say, look, state, send, handOver, written, requests, phone, clock, world } = await lookAtHome(
      stage,
      `The computer answers ${status} to ${path}:`,
      false,
    );
    await phone.finish(state().refreshHomeModel());
    const heal = world.faults.add({ method: 'POST', path, answer: { status, body, headers: { 'content-type': 'application/json' } } });
    await send(TEXT, await handOver(TEXT));
    await clock.advance(1000);
    // A refusal is final: the text is back in the draft, the box may send again, and the outbox is
    // empty, so nothing is left there to go out later by itself.
    deepEqual([look().message?.fate, canSend(look()), await written(), await phone.deps.storage.loadOutbox()], ['failed', true, TEXT, []]);
    say(`  it says why, “${look().message?.pending.error}”, and something else can be sent`);
    heal();
    await send('那就写短一点', await handOver('那就写短一点'));
    await clock.advance(2000);
    // Counted by its own text, because the refused attempt is in the log as well.
    deepEqual(
      [requests().filter(({ body: sent }) => sent.includes('那就写短一点')).length, state().pendingFirstMessage?.status],
      [1, 'ready'],
    );
  }
}

async function losesTheLine(stage: Place) {
  // The fate depends on what was lost. Without an answer about the session the prompt has not left
  // the phone, so the message has plainly failed. Without an answer to the prompt it may or may
  // not have arrived, and that is unclear.
  for (const [path, what, fate] of [
    ['/agent/sessions', 'the session is made', 'failed'],
    ['/prompt', 'the prompt has arrived', 'unclear'],
  ] as const) {
    const { say, look, state, send, handOver, written, onComputer, phone, clock, world } = await lookAtHome(
      stage,
      `The line is lost when ${what}:`,
      false,
    );
    await phone.finish(state().refreshHomeModel());
    // The faults work together: the request gets no answer, the event stream falls silent, and
    // looking up the sessions fails too. With one of these ways open the phone could learn what
    // happened, and the state under test would not last. The line is cut afterwards so that the
    // phone has to connect anew under these conditions.
    world.faults.add({ method: 'POST', path, times: 1, silent: true });
    world.faults.add({ path: '/agent/events', muteAfter: 2 });
    world.faults.add({ method: 'GET', path: '/agent/sessions', lose: 'request' });
    world.lines.break();
    await clock.advance(1000);
    await send(TEXT, await handOver(TEXT));
    await clock.advance(5500);
    deepEqual([look().message?.fate, canSend(look())], [fate, true]);
    // While the outcome is unclear another attempt is refused, since it might put the text there
    // twice. After a plain failure the text is back in the draft instead.
    if (fate === 'unclear') equal(await send(TEXT, await handOver(TEXT)), '发送结果待核对，请先重试查询');
    else equal(await written(), TEXT);
    world.faults.clear();
    world.lines.break();
    await clock.advance(4000);
    // Only the failed message needs the user again; the unclear one is settled by the computer's
    // own account once the line works.
    if (fate === 'failed') await send(TEXT, await handOver(TEXT));
    await clock.advance(2000);
    // In the failed case the first attempt had already made a session. One new session at the end
    // shows that the second attempt found that one and made no other.
    deepEqual([look().message?.pending.status, onComputer()], ['ready', [1, 1]]);
    say(
      fate === 'failed'
        ? '  the message itself has never left: it is back in the box, and sent again it finds its session'
        : '  unclear, and not sent twice; as soon as the line works, the computer says that it is there',
    );
  }
}

async function meetsOthers(stage: Place) {
  const { say, look, state, send, handOver, refresh, computer, requests, clock, phone } = await lookAtHome(
    stage,
    'Others change things while it is being written:',
  );
  const { workspace } = look();
  // Handed over before the model changes, so it carries the old selection into the send below.
  const handoff = await handOver(TEXT);
  const swift = { providerId: 'dedide', modelId: 'tidewater-3-swift' };
  await computer.otherDevice.chooseHomeModel(workspace, swift);
  await refresh();
  equal(look().modelLabel, swift.modelId);
  // Counted after the refresh, which may itself ask for a session with the new model.
  const before = requests().length;
  deepEqual(await send(TEXT, handoff), '发送选项已变化，请重试，草稿已保留');
  say('  another model was chosen on the computer: it shows here, and the message waits for a second look');

  const again = await handOver(TEXT);
  await phone.finish(state().selectWorkspaceDirectory('/home/xiaohe/tea-map'));
  await clock.advance(100);
  // The new workspace has no confirmed model yet, and that is reported first. After the refresh
  // the reason changes: the draft still belongs to the old workspace. No request leaves the phone
  // for the first refusal.
  deepEqual([await send(TEXT, again), requests().length], ['默认模型尚未确认，草稿已保留', before]);
  await refresh();
  deepEqual(await send(TEXT, again), '工作区已变化，草稿已保留');
  say('  the workspace is another one: the draft stays with the one that it was written for');
}

async function choosesAModel(stage: Place) {
  const { say, look, state, phone, world, computer, clock } = await lookAtHome(stage, 'The model is chosen on the phone:');
  await phone.finish(state().loadAgentCatalog());
  world.log.clear();
  // Each write takes 200 ms, so the choices of the next few milliseconds arrive while the first is
  // still on its way.
  const hurry = world.faults.add({ method: 'PUT', path: HERE, delayMs: 200 });
  void state().chooseHomeModel({ providerId: 'hanhai', modelId: 'hanhai-max' });
  await clock.advance(1);
  void state().chooseHomeThinking('high');
  void state().chooseHomeThinking('low');
  await clock.advance(1);
  // The label follows the choice at once, but the selection is null until the computer has
  // confirmed it, so nothing can be sent with a model that is not settled.
  deepEqual([look().modelLabel, look().selection], ['hanhai-max', null]);
  await clock.advance(1000);
  const writes = world.log.find({ method: 'PUT', path: new RegExp(HERE) }).map(({ body }) => fieldsOf(JSON.parse(body))['baseRevision']);
  // The model is written on revision 0 and makes 1; 'low' is written on 1 and makes 2. 'high' was
  // replaced while it waited and has no write of its own.
  deepEqual([writes, look().selection?.thinkingLevel, state().homeDefault.revision], [[0, 1], 'low', 2]);
  hurry();
  say(
    '  it shows at once; quick choices are written one after the other, each on the revision of the one before, and none that was overtaken',
  );

  // The phone still holds revision 2 while the computer has moved on. Both choices made on the old
  // state are dropped, and the computer's model and level are shown.
  await computer.otherDevice.chooseHomeModel(look().workspace, { providerId: 'dedide', modelId: 'tidewater-3' });
  void state().chooseHomeThinking('max');
  void state().chooseHomeThinking('off');
  await clock.advance(1000);
  deepEqual([look().modelLabel, look().selection?.thinkingLevel], ['tidewater-3', 'high']);
  say(`  another device was faster: “${look().modelError}”`);

  // A level that the model does not offer leaves the current one in place and gives a reason.
  await phone.finish(state().chooseHomeThinking('turbo'));
  deepEqual([look().selection?.thinkingLevel, look().modelError], ['high', '推理档不可用，请重新选择']);

  const heal = world.faults.add({ method: 'PUT', path: HERE, answer: { status: 500 } });
  await phone.finish(state().chooseHomeThinking('low'));
  heal();
  const reason = '默认配置未保存：请求失败：500';
  deepEqual([look().selection?.thinkingLevel, look().modelError], ['high', reason]);
  // Refreshing right after the failure must not wipe the message, although the value itself is
  // fine again. A refresh 8 s later does clear it.
  await phone.finish(state().refreshHomeModel());
  equal(look().modelError, reason);
  await clock.advance(8000);
  await phone.finish(state().refreshHomeModel());
  equal(look().modelError, null);
  say(`  it cannot be written: the value of the computer is back, and there is time to read “${reason}”`);
}

export const scenario: Scenario = {
  about: 'a first message from the home page: one session and one prompt, however the connection behaves',
  async run(stage) {
    // The stories share no phone or world, so their order is free. isRefused sets up three phones
    // and losesTheLine two, which makes ten for a generation.
    const stories = [startsASession, hasNoNetwork, changesNetworks, isRefused, losesTheLine, meetsOthers, choosesAModel];
    for (const generation of generations) {
      stage.say(`\n\nA computer of the ${generation} kind`);
      for (const story of stories) await story({ ...stage, generation });
    }
  },
};
