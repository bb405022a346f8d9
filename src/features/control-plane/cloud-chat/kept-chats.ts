// The chats of whoever is signed in, as the phone keeps them. What was begun under one login never ends up under another.
import { abortError, codedError } from '../../../../lib/coded-error';
import { createKeyedQueue } from '../../../../lib/serial-queue';
import { unlessLeft } from '../../../../lib/unless-left';
import { formatSessionTargetKey, type SessionTarget } from '../core/session-target';
import { snapshotOwnerFromState } from '../core/snapshot-owner';
import type { Core } from '../runtime/core';
import type { CloudChatScope } from './client';
import { savedRecord, type CloudChatRecord } from './model/record';

/** Is told of each record as soon as it is saved, while the work goes on. */
export type Show = (record: CloudChatRecord) => void;

export function createKeptChats({ read, authentication, signal: life, deps }: Core) {
  const { cloudChat: client, storage } = deps;
  const changes = createKeyedQueue<string>();

  const identity = () => {
    const state = read();
    const { accountUser, accountAccessToken: token, runtimeConfig } = state;
    const owner = snapshotOwnerFromState(state, 'cloud');
    if (owner === null || accountUser === null || !token || runtimeConfig.environment !== 'test') return null;
    return { owner, accountId: accountUser.id, env: runtimeConfig.environment, token, generation: authentication.read() };
  };

  return {
    /** A key for the work on one chat, so that it is joined or not repeated. Another login has other keys. */
    workOn: (target: SessionTarget) => `${authentication.read()} ${formatSessionTargetKey(target)}`,

    /** Everything that a piece of work may do, as long as the login stays the same and `signal` is quiet. */
    begin(signal: AbortSignal) {
      const began = identity();
      if (client === null || began === null) throw codedError('cloud_chat_unavailable');
      const { owner, accountId, env, generation } = began;
      const saved = storage.cloudSessionStorage(owner);

      /** Answers the token as it is now: it may have been renewed. */
      const check = (): string => {
        const now = identity();
        if (signal.aborted || life.aborted || now?.owner !== owner || now.generation !== generation)
          throw abortError('cloud_chat_owner_changed');
        return now.token;
      };
      const scope = (target: SessionTarget): CloudChatScope => {
        const token = check();
        const isOurs = target.mode === 'chat' && target.targetType === 'cloud' && target.accountId === accountId && target.env === env;
        if (!isOurs) throw codedError('cloud_chat_owner_mismatch');
        return { target, token, signal };
      };
      /** Whoever leaves waits for nobody. */
      const take = async <T>(work: Promise<T>): Promise<T> => {
        const value = await unlessLeft(work, signal);
        check();
        return value;
      };
      const load = async (target: SessionTarget): Promise<CloudChatRecord | null> => {
        scope(target);
        const record = await take(saved.load(target));
        return record && savedRecord(record);
      };
      const save = async (record: CloudChatRecord) => {
        await saved.save({ ...record });
        check();
      };
      /** One after another for each chat: each change knows the one before. */
      const change = <Changed extends CloudChatRecord>(target: SessionTarget, update: (record: CloudChatRecord) => Changed, show?: Show) =>
        changes.run(formatSessionTargetKey(target), async () => {
          const record = await load(target);
          if (record === null) throw codedError('cloud_chat_unknown_session');
          const next = update(record);
          await save(next);
          show?.(next);
          return next;
        });
      return { client, accountId, env, saved, scope, check, take, load, save, change };
    },
  };
}
export type KeptChats = ReturnType<typeof createKeptChats>;
