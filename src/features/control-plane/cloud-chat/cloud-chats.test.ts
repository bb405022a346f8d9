import { expect, it } from 'vitest';
import { createMemoryCloud } from '../../../../tests/memory-cloud';
import { createSampleCloudChats } from '../../../../tests/sample-cloud-chats';
import { isAnswered, withEvents, withPrompt, type CloudChatRecord } from './model/record';

const { signal } = new AbortController();

async function open() {
  const cloud = createMemoryCloud();
  const chats = createSampleCloudChats(cloud.client);
  const record = await chats.createCloudChat(signal);
  cloud.calls.length = 0;
  return { cloud, chats, target: record.target };
}

it('works in the test environment only', async () => {
  const chats = createSampleCloudChats(createMemoryCloud().client, 'production');
  await expect(chats.listCloudChats(signal)).rejects.toThrow('cloud_chat_unavailable');
});

it('sends one prompt at a time, and goes on with it whatever is typed', async () => {
  const { cloud, chats, target } = await open();
  cloud.trouble.thinksForever = true;
  const [sent, second] = await Promise.all([chats.sendToCloudChat(target, ' 一 ', signal), chats.sendToCloudChat(target, '二', signal)]);
  expect([sent?.prompts.map(({ text }) => text), second]).toEqual([['一'], null]);
  cloud.calls.length = 0;
  const again = await chats.sendToCloudChat(target, '三', signal);
  expect(again?.prompts).toHaveLength(1);
  // Known to be on its way: neither looked up first nor sent.
  expect(cloud.calls).toEqual(['read', 'lookup', 'read', 'lookup', 'read', 'lookup']);
  // Cancelled, it is waited for no longer, though the cloud says nothing.
  cloud.trouble.during = (call) => (call === 'read' ? new Promise(() => undefined) : undefined);
  const waiting = chats.sendToCloudChat(target, '', signal);
  await new Promise(setImmediate);
  await chats.cancelCloudChat(target, signal);
  expect(await waiting).toMatchObject({ lastReceipt: { state: 'cancelled' } });
});

it('stops at once for whoever leaves, and keeps the prompt', async () => {
  const { cloud, chats, target } = await open();
  const visit = new AbortController();
  cloud.trouble.during = (call) => {
    if (call !== 'send') return undefined;
    visit.abort();
    return new Promise(() => undefined);
  };
  await expect(chats.sendToCloudChat(target, '一', visit.signal)).rejects.toMatchObject({ name: 'AbortError' });
  cloud.trouble.during = () => undefined;
  const record = await chats.sendToCloudChat(target, '', signal);
  expect([record?.messages.length, record?.pending, cloud.arrivals()]).toEqual([1, undefined, [1]]);
  await expect(chats.sendToCloudChat(target, ' ', signal)).rejects.toThrow('cloud_chat_empty_prompt');
  await expect(chats.refreshCloudChat({ ...target, accountId: '8' }, signal)).rejects.toThrow('cloud_chat_owner_mismatch');
});

it('keeps replies in their place, and a title in one piece', async () => {
  const { target } = await open();
  const empty: CloudChatRecord = { target, cursor: '', title: '', messages: [], prompts: [] };
  const reply = (id: string, text: string) => ({ id, request_id: 'p', text });
  const read = withEvents(withEvents(empty, [reply('a', '1'), reply('b', '2')], '2'), [{ ...reply('a', '1 更长'), kind: 'x' }], '3');
  expect(read).toMatchObject({ cursor: '3', messages: [{ text: '1 更长', kind: 'x' }, { text: '2' }] });
  for (const [events, cursor] of [
    [[{ id: 'a' }], '1'],
    ['a', '1'],
    [[], 1],
  ] as const)
    expect(() => withEvents(empty, events, cursor)).toThrow('cloud_chat_invalid_event');
  expect(withPrompt(empty, `${'x'.repeat(79)}🌙`, 'p').title).toBe('x'.repeat(79));
  const answered = { ...empty, prompts: [{ id: 'p', text: '一' }], lastReceipt: { request_id: 'p', state: 'completed' } };
  expect([
    isAnswered(answered, ' 一'),
    isAnswered(answered, '二'),
    isAnswered({ ...answered, pending: { id: 'q', text: '一' } }, '一'),
  ]).toEqual([true, false, false]);
});
