import { expect, it } from 'vitest';
import { sha256HexOfText } from '../../../../lib/sha256';
import { formatSessionTargetKey } from '../core/session-target';
import type { SessionTarget } from '../core/session-target';
import { createCloudSessionStorages } from './cloud-session-storage';
import { createWorkHistoryStorage } from './work-history-storage';

const storeOver = (texts: Map<string, string>) => ({
  read: (key: string) => Promise.resolve(texts.get(key) ?? null),
  write: async (key: string, text: string) => void texts.set(key, text),
  delete: async (key: string) => void texts.delete(key),
});

it('keeps the work history of each computer to itself, and takes over what an older version kept', async () => {
  const texts = new Map<string, string>();
  const owner = JSON.stringify(['test', 'ann', 'work', 'pc', 'pc1', '/w']);
  const key = `orvo.mobile.snapshot.v1.work-history.${sha256HexOfText(owner)}`;
  const history = createWorkHistoryStorage(storeOver(texts), owner, async () => [...texts.keys()]);
  expect(await history.read()).toBeNull();

  const old = JSON.stringify({ sessions: { s1: 1, ' ': 2 }, more: false });
  texts.set(key, old);
  expect(await history.read()).toBe(old);
  expect(await history.read()).toBe('{"sessions":{"s1":1},"more":false}');

  const foreign = '["test","ann","work","pc","pc2","s2"]';
  texts.set(`${key}.targets`, JSON.stringify({ sessions: { [foreign]: 1, s3: 1, '["test","ann","work","pc","pc1","s4"]': 4 } }));
  expect(await history.read()).toBe('{"sessions":{"s4":4}}');
  await expect(history.write('{"sessions":{" ":1}}')).rejects.toThrow('work_history_owner_invalid');

  texts.set(`${key}.targets`, 'torn {');
  expect(await history.read()).toBe('torn {');
});

it('lists cloud chats in the order in which they were chosen', async () => {
  const texts = new Map<string, string>();
  const cloud = createCloudSessionStorages(storeOver(texts));
  const target = (sessionId: string): SessionTarget => ({
    env: 'test',
    accountId: 'ann',
    mode: 'chat',
    targetType: 'cloud',
    targetId: 'orvo',
    sessionId,
  });
  const [a, b, c] = [target('a'), target('b'), target('c')];
  await Promise.all([a, b, c, a].map((one) => cloud('ann').select(one)));
  expect(await cloud('ann').list()).toEqual([a, c, b]);
  expect(await cloud('ann').selected()).toEqual(a);
  expect(await cloud('bob').list()).toEqual([]);

  await cloud('ann').save({ target: a, title: 'A' });
  expect(await cloud('ann').load(a)).toEqual({ target: a, title: 'A' });
  expect(await cloud('ann').load(b)).toBeNull();
  const base = `orvo.mobile.snapshot.v1.cloud-chat.${sha256HexOfText('ann')}`;
  texts.set(`${base}.${sha256HexOfText(formatSessionTargetKey(a))}`, JSON.stringify({ target: b }));
  await expect(cloud('ann').load(a)).rejects.toThrow('cloud_chat_owner_mismatch');
  texts.set(`${base}.index`, '{}');
  await expect(cloud('ann').list()).rejects.toThrow('cloud_chat_invalid_index');
});
