// What a prompt can meet on its way. The computer's own log is the witness: one request for each thing that the user does.
import { deepEqual } from 'node:assert/strict';
import type { ChatRow } from '../../src/features/control-plane/sessions/model/rows/chat-row';
import { connectedPhone } from '../whole-phone';
import type { Scenario, Stage } from './scenario';

type Household = Awaited<ReturnType<typeof moveIn>>;

/** A phone with a resting session open. */
async function moveIn(stage: Stage, title: string) {
  stage.say(`\n${title}`);
  const home = await connectedPhone();
  const { phone, world, computer, clock } = home;
  const [session = ''] = home.resting;
  await home.open(session);
  await clock.advance(2000);
  world.log.clear();

  const wordsOf = (row: ChatRow | undefined) => {
    if (row?.kind !== 'user') return 'nothing';
    return (row.unconfirmed && 'unconfirmed') ?? (row.failed && 'failed') ?? row.deliveryState ?? 'there';
  };
  const isSaying = (text: string) => (row: ChatRow) =>
    row.kind === 'user' && row.parts.some((part) => part.type === 'text' && part.text === text);
  return {
    ...home,
    session,
    say: stage.say,
    state: phone.state,
    send: (text: string) => phone.finish(phone.state().sendPrompt(session, text)),
    /** What the user sees of a prompt, once for each row that shows it. */
    shown: (text: string) => phone.state().activeSessionRows.filter(isSaying(text)).map(wordsOf),
    /** How often each prompt has reached the computer. */
    arrivals: () => Object.values(world.log.perRequest({ method: 'POST' })),
    /** How often the computer has taken it into the session. */
    taken: (text: string) =>
      computer.engine.sessions
        .get(session)
        ?.items.filter(({ message }) => message.role === 'user' && message.parts.some((part) => part.text === text)).length,
    saved: () => phone.deps.storage.loadOutbox(),
  };
}

/** No event reaches the phone any more, until the result is called. */
async function deafen({ world, clock }: Household) {
  world.faults.add({ path: '/agent/events', muteAfter: 2 });
  world.lines.break();
  await clock.advance(1000);
  world.log.clear();
  return async () => {
    world.faults.clear();
    world.lines.break();
    await clock.advance(3000);
  };
}

async function losesTheReply(stage: Stage) {
  const home = await moveIn(stage, 'The reply is lost, and no event comes either:');
  const { world, state, send, shown, arrivals, taken, saved, phone, session, clock } = home;
  await deafen(home);
  world.faults.add({ method: 'POST', path: '/prompt', times: 1, silent: true });
  const before = clock.monotonic();
  await send('继续');
  const took = clock.monotonic() - before;
  stage.say(`  after ${took} ms: ${shown('继续').join()}, “${state().notice?.text}”`);
  deepEqual([took, shown('继续'), arrivals(), taken('继续'), (await saved()).length], [5000, ['failed'], [1], 1, 1]);
  await phone.finish(state().retryFailedPrompt(session, state().activeSessionRows.at(-1)?.id.replace(/^opt_/, '') ?? ''));
  await clock.advance(1000);
  stage.say(`  the user sends it again: ${shown('继续').join()}`);
  deepEqual([shown('继续'), arrivals(), taken('继续'), await saved()], [['there'], [2], 1, []]);
}

async function startsASession(stage: Stage) {
  const { world, state, phone, computer, clock, arrivals } = await moveIn(
    stage,
    'A session is made ahead, and its first message adopts it:',
  );
  const directory = state().runtimeConfig.workspacePath;
  const settings = { model: { providerId: 'dedide', modelId: 'tidewater-3' }, thinkingLevel: 'high' };
  await phone.finish(Promise.resolve(state().prepareConversation(directory, settings)));
  const before = state().conversations.length;
  await clock.advance(1000);
  void state().startPendingFirstMessage({ text: '写一首诗', attachments: [], ...settings });
  stage.say(JSON.stringify(state().pendingFirstMessage));
  await clock.advance(1000);
  stage.say(JSON.stringify(state().pendingFirstMessage));
  stage.say(JSON.stringify([before, state().conversations.length, state().conversations[0], world.log.perRequest({ method: 'POST' })]));
  stage.say(JSON.stringify([await phone.deps.storage.loadOutbox(), arrivals(), computer.engine.sessions.all().length]));
}

export const scenario: Scenario = {
  about: 'prompts that meet trouble on their way: each is on the phone or with the computer, and never sent twice by itself',
  async run(stage) {
    await losesTheReply(stage);
    await startsASession(stage);
  },
};
