import { expect, it, vi } from 'vitest';
import { connectedPhone } from '../../../../tests/whole-phone';

/** A phone that looks at a session where nothing happens yet. */
async function lookOn() {
  const { clock, phone, computer, resting, open } = await connectedPhone();
  const [id = '', other = ''] = resting;
  await open(id);
  const ledger = () => phone.services().ledger.cursor()?.consumer.status();
  return { clock, phone, ...computer, id, other, ledger };
}

it('tells of questions and of the end of a turn, and goes on when the phone cannot make a sound', async () => {
  const { clock, phone, engine, otherDevice, id, ledger } = await lookOn();
  const { notifications } = phone.deps;
  const question = vi.spyOn(notifications, 'notifyQuestionArrived').mockImplementation(() => {
    throw new Error('no sound without a touch');
  });
  const turn = vi.spyOn(notifications, 'notifyTurnDone');
  await otherDevice.send(id, '问我');
  await clock.advance(10_000);
  expect([question.mock.calls.length, turn.mock.calls.length]).toEqual([1, 0]);
  expect(phone.state().pendingQuestionsByConversation[id]).toHaveLength(1);
  const asked = engine.interactions.questions().find(({ sessionId }) => sessionId === id);
  await otherDevice.answer(String(asked?.['requestId']), { cancelled: true });
  await clock.advance(20_000);
  expect([question.mock.calls.length, turn.mock.calls.length]).toEqual([1, 1]);
  expect(phone.state().pendingQuestionsByConversation[id] ?? []).toEqual([]);
  expect(ledger()).toMatchObject({ pending: 0, committedCursor: ledger()?.advertisedHead });
  expect(phone.state().activeSessionRows.at(-1)).toMatchObject({ kind: 'assistant', streaming: false });
});

it('loses no event when the user looks at another session meanwhile', async () => {
  const { clock, phone, otherDevice, id, other, ledger } = await lookOn();
  await otherDevice.send(id, '写一个表格');
  for (let turns = 0; turns < 60; turns++) {
    void phone.state().setActiveSession(turns % 2 === 0 ? other : id);
    await clock.advance(130);
  }
  await clock.advance(20_000);
  expect(phone.state().activeSessionId).toBe(id);
  const shown = phone.state().activeSessionRows;
  expect(shown.at(-1)).toMatchObject({ kind: 'assistant', streaming: false });
  expect(ledger()).toMatchObject({ pending: 0 });
  await phone.finish(phone.state().refreshConversation(id));
  expect(phone.state().activeSessionRows).toEqual(shown);
});

it('changes the shown state once for each event, also when that changes several things', async () => {
  const { clock, phone, otherDevice, id } = await lookOn();
  let changes = 0;
  phone.host.store.subscribe(() => changes++);
  await otherDevice.rename(id, '新的名字');
  await clock.advance(50);
  expect([phone.state().conversations.find((row) => row.id === id)?.title, changes]).toEqual(['新的名字', 1]);
  changes = 0;
  await otherDevice.remove(id);
  await clock.advance(50);
  const { activeSessionId, activeSessionRows, conversations } = phone.state();
  expect([activeSessionId, activeSessionRows, conversations.some((row) => row.id === id), changes]).toEqual([null, [], false, 1]);
});

it('notes how fast helpers write', async () => {
  const { clock, phone, otherDevice, id } = await lookOn();
  await otherDevice.send(id, '分头去查，一起做');
  await clock.advance(60_000);
  const helpers = phone.state().activeSessionExtras.subagents.map(({ subagentId }) => subagentId);
  expect(phone.services().speeds.getSubagentSpeedTotal(id, helpers)).toBeGreaterThan(0);
});
