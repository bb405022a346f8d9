import { expect, it } from 'vitest';
import { connectedPhone } from '../../../../tests/whole-phone';
import { heldRowMessageId } from '../sessions/model/rows/row-cache';

it.each(['pc-studio', 'pc-attic'])('has %s try a failed turn again, and tells the user what comes of it', async (computerId) => {
  const { clock, phone, world, computer, resting, open } = await connectedPhone({ computer: computerId });
  const [id = ''] = resting;
  await open(id);
  const retry = async () => {
    const told: string[] = [];
    const result = await phone.finish(phone.state().retryFailedTurn(id, ({ text }) => told.push(text)));
    return [result?.status === 'fulfilled' && result.value, ...told];
  };
  const end = () => computer.engine.sessions.get(id)?.terminal?.reason;
  expect(await retry()).toEqual(['completed', '没有可重试的失败回合']);

  await phone.finish(phone.state().sendPrompt(id, '失败'));
  await clock.advance(10_000);
  expect(end()).toBe('error');
  world.faults.add({ path: '/prompt', lose: 'request', times: 1 });
  expect(await retry()).toEqual(['failed', '重试失败：请稍后再试']);
  expect(await retry()).toEqual(['accepted']);
  expect(await retry()).toEqual(['busy']);
  await clock.advance(30_000);
  expect(end()).toBe('completed');
});

it.each(['pc-studio', 'pc-attic'])('does not show again what %s has given back', async (computerId) => {
  const { clock, phone, world, computer, resting, open } = await connectedPhone({ computer: computerId });
  const [id = ''] = resting;
  await open(id);
  world.pace.speed = 0.3;
  void phone.state().sendPrompt(id, '一起查一下');
  await clock.advance(800);
  void phone.state().sendPrompt(id, '这句不算');
  await clock.advance(200);
  const held = phone.state().activeSessionRows.findLast(({ kind }) => kind === 'held');
  expect(held).toMatchObject({ text: '这句不算' });
  await phone.finish(phone.state().recallQueuedMessage(id, heldRowMessageId(held?.id ?? '') ?? ''));
  await clock.advance(60_000);
  expect(computer.engine.sessions.get(id)?.busy).toBe(false);
  expect(JSON.stringify(phone.state().activeSessionRows)).not.toContain('这句不算');
});
