// Talks to an assistant in the cloud, for people whose computer is not there yet. A prompt is saved before it is sent and looked up
// before it is sent again, so it arrives once. What was begun under one login never ends up under another.
import { abortError, codedError } from '../../../../lib/coded-error';
import { createKeyedQueue } from '../../../../lib/serial-queue';
import { createSingleFlight } from '../../../../lib/single-flight';
import { formatSessionTargetKey, sessionTargetKey, type SessionTarget } from '../core/session-target';
import { snapshotOwnerFromState } from '../core/snapshot-owner';
import type { Core } from '../runtime/core';
import type { CloudChatScope } from './client';
import { savedRecord, withEvents, withPrompt, withReceipt, type CloudChatReceipt, type CloudChatRecord } from './model/record';

/** Is told of each record as soon as it is saved, while the work goes on. */
type Show = (record: CloudChatRecord) => void;

export interface CloudChatLine {
  readonly target: SessionTarget;
  readonly title: string;
}

/** So often a press asks after a prompt that is still being answered. */
const MOST_LOOKS = 3;

const always = () => true;
const CANCELLED = abortError('cloud_chat_cancelled');

export function createCloudPromptActions(core: Core) {
  const { read, authentication, signal: life } = core;
  const { cloudChat: client, storage, platform } = core.deps;
  const changes = createKeyedQueue<string>();
  const reads = createSingleFlight<string>({ abortWhenLeft: true });
  const sending = new Set<string>();
  /** Ends the read of a chat whose prompt was cancelled: the cloud may leave it open without a word. */
  const stops = new Map<string, () => void>();

  const identity = () => {
    const state = read();
    const { accountUser, accountAccessToken: token, runtimeConfig } = state;
    const owner = snapshotOwnerFromState(state, 'cloud');
    if (owner === null || accountUser === null || !token || runtimeConfig.environment !== 'test') return null;
    return { owner, accountId: accountUser.id, env: runtimeConfig.environment, token, generation: authentication.read() };
  };
  /** Names work on a chat that others may join or must not repeat; under another login it is other work. */
  const workOn = (target: SessionTarget) => `${authentication.read()} ${formatSessionTargetKey(target)}`;
  const makeId = () => {
    const chance = () => platform.random().toString(36).slice(2);
    return `m_${platform.clock.wall().toString(36)}${chance()}${chance()}`;
  };

  /** Whoever acts, as long as the login stays the same and `signal` is quiet. */
  const begin = (signal: AbortSignal) => {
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
      let leave = () => undefined as void;
      const left = new Promise<never>((_, reject) => {
        leave = () => {
          reject(abortError('cloud_chat_owner_changed'));
        };
      });
      signal.addEventListener('abort', leave, { once: true });
      if (signal.aborted) leave();
      try {
        const value = await Promise.race([work, left]);
        check();
        return value;
      } finally {
        signal.removeEventListener('abort', leave);
      }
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
  };

  /** Takes in what the cloud has said since, and what has become of the pending prompt. */
  const readNews = async (target: SessionTarget, signal: AbortSignal, show?: Show): Promise<void> => {
    const { client: cloud, scope, take, load, change } = begin(signal);
    const readFrom = async (cursor: string) => {
      let merged: Promise<unknown> = Promise.resolve();
      const merge = (events: unknown, next: unknown) => {
        const work = change(target, (record) => withEvents(record, events, next), show);
        merged = Promise.all([merged, work]);
        merged.catch(() => undefined);
        return work;
      };
      await take(cloud.read(scope(target), cursor, merge));
      await merged;
    };
    for (let look = 0; look < MOST_LOOKS; look++) {
      const record = await load(target);
      if (record === null) return;
      await readFrom(record.cursor);
      if (record.pending === undefined) return;
      const receipt = await take(cloud.lookup(scope(target), record.pending.id));
      if (!receipt) return;
      const { cursor } = await change(target, (now) => withReceipt(now, receipt), show);
      if (receipt.state === 'accepted') continue;
      if (receipt.cursor !== undefined && receipt.cursor !== cursor) await readFrom(cursor);
      return;
    }
  };
  /** One read of a chat at a time: a slower one would set the cursor back. */
  const readOnce = (target: SessionTarget, signal: AbortSignal, show?: Show) => {
    const key = workOn(target);
    const start = async (shared: AbortSignal) => {
      const reading = new AbortController();
      shared.addEventListener('abort', () => {
        reading.abort();
      });
      stops.set(key, () => {
        reading.abort(CANCELLED);
      });
      try {
        await readNews(target, reading.signal, show);
      } catch (error) {
        if (reading.signal.reason !== CANCELLED) throw error;
      } finally {
        stops.delete(key);
      }
    };
    return reads.join(key, start, signal);
  };

  return {
    /** The chosen chat first, then those chosen before it. */
    async listCloudChats(signal: AbortSignal): Promise<readonly CloudChatLine[]> {
      const { saved, take, load, check } = begin(signal);
      const lines: CloudChatLine[] = [];
      for (const target of await take(saved.list())) {
        const record = await load(target);
        if (record !== null) lines.push({ target, title: record.title });
      }
      check();
      return lines;
    },

    /** Without a target the chosen one. Answers null when there is none, or when it is no longer wanted. */
    async openCloudChat(wanted: SessionTarget | null, signal: AbortSignal, isWanted = always): Promise<CloudChatRecord | null> {
      const { saved, take, load } = begin(signal);
      const target = wanted ?? (await take(saved.selected()));
      if (target === null || !isWanted()) return null;
      const record = await load(target);
      if (!isWanted()) return null;
      if (wanted !== null && record !== null) await take(saved.select(target));
      return isWanted() ? record : null;
    },

    /** Answers null when it is no longer wanted. */
    async createCloudChat(signal: AbortSignal, isWanted = always): Promise<CloudChatRecord | null> {
      const { client: cloud, accountId, env, saved, scope, check, take, save } = begin(signal);
      const targetId = await take(cloud.discover(check(), signal));
      if (!isWanted()) return null;
      const target = sessionTargetKey({ env, accountId, mode: 'chat', targetType: 'cloud', targetId, sessionId: makeId() });
      if (target === null) throw codedError('session_target_key_invalid');
      const cursor = await take(cloud.create(scope(target), target.sessionId));
      const record = { target, cursor, title: '', messages: [], prompts: [] };
      await save(record);
      if (!isWanted()) return null;
      await take(saved.select(target));
      return isWanted() ? record : null;
    },

    /** Goes on with the pending prompt if there is one. Answers nothing while another send of the same chat runs. */
    async sendToCloudChat(target: SessionTarget, text: string, signal: AbortSignal, show?: Show): Promise<CloudChatRecord | null> {
      const { client: cloud, scope, take, load, change } = begin(signal);
      const key = workOn(target);
      if (sending.has(key)) return null;
      sending.add(key);
      try {
        const { pending } = await change(target, (record) => withPrompt(record, text.trim(), makeId()), show);
        const look = () => take(cloud.lookup(scope(target), pending.id));
        const deliver = async (): Promise<CloudChatReceipt> => {
          try {
            return await take(cloud.send(scope(target), pending.id, pending.text));
          } catch (error) {
            // The work may be done, and only its answer lost.
            const receipt = await look();
            if (!receipt) throw error;
            return receipt;
          }
        };
        const receipt = pending.receipt ?? (await look()) ?? (await deliver());
        if (receipt.state === 'accepted') await change(target, (record) => withReceipt(record, receipt), show);
        await readOnce(target, signal, show);
        return await load(target);
      } finally {
        sending.delete(key);
      }
    },

    async refreshCloudChat(target: SessionTarget, signal: AbortSignal, show?: Show): Promise<void> {
      const { load } = begin(signal);
      if ((await load(target)) === null) return;
      await readOnce(target, signal, show);
      const record = await load(target);
      if (record !== null) show?.(record);
    },

    async cancelCloudChat(target: SessionTarget, signal: AbortSignal, show?: Show): Promise<void> {
      const { client: cloud, scope, take, load, change } = begin(signal);
      const pending = (await load(target))?.pending;
      if (pending === undefined) return;
      const receipt = await take(cloud.cancel(scope(target), pending.id));
      await change(target, (record) => withReceipt(record, receipt), show);
      stops.get(workOn(target))?.();
    },
  };
}
export type CloudChats = ReturnType<typeof createCloudPromptActions>;
