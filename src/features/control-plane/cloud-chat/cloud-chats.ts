// Talks to an assistant in the cloud, for people whose computer is not there yet. A prompt is saved before it is sent and looked up
// before it is sent again, so it arrives once.
import { codedError } from '../../../../lib/coded-error';
import { sessionTargetKey, type SessionTarget } from '../core/session-target';
import type { Core } from '../runtime/core';
import { createKeptChats, type Show } from './kept-chats';
import { withPrompt, withReceipt, type CloudChatReceipt, type CloudChatRecord } from './model/record';
import { createReplies } from './replies';

export interface CloudChatLine {
  readonly target: SessionTarget;
  readonly title: string;
}

export function createCloudPromptActions(core: Core) {
  const { clock, random } = core.deps.platform;
  const chats = createKeptChats(core);
  const { begin } = chats;
  const replies = createReplies(chats);
  const sending = new Set<string>();

  const makeId = () => {
    const chance = () => random().toString(36).slice(2);
    return `m_${clock.wall().toString(36)}${chance()}${chance()}`;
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

    /** Without a target the chosen one. Answers null when there is none. */
    async openCloudChat(wanted: SessionTarget | null, signal: AbortSignal): Promise<CloudChatRecord | null> {
      const { saved, take, load } = begin(signal);
      const target = wanted ?? (await take(saved.selected()));
      if (target === null) return null;
      const record = await load(target);
      if (wanted !== null && record !== null) await take(saved.select(target));
      return record;
    },

    async createCloudChat(signal: AbortSignal): Promise<CloudChatRecord> {
      const { client: cloud, accountId, env, saved, scope, check, take, save } = begin(signal);
      const targetId = await take(cloud.discover(check(), signal));
      const target = sessionTargetKey({ env, accountId, mode: 'chat', targetType: 'cloud', targetId, sessionId: makeId() });
      if (target === null) throw codedError('session_target_key_invalid');
      const cursor = await take(cloud.create(scope(target), target.sessionId));
      const record = { target, cursor, title: '', messages: [], prompts: [] };
      await save(record);
      await take(saved.select(target));
      return record;
    },

    /** Goes on with the pending prompt if there is one. Answers nothing while another send of the same chat runs. */
    async sendToCloudChat(target: SessionTarget, text: string, signal: AbortSignal, show?: Show): Promise<CloudChatRecord | null> {
      const { client: cloud, scope, take, load, change } = begin(signal);
      const key = chats.workOn(target);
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
        await replies.read(target, signal, show);
        return await load(target);
      } finally {
        sending.delete(key);
      }
    },

    async refreshCloudChat(target: SessionTarget, signal: AbortSignal, show?: Show): Promise<void> {
      const { load } = begin(signal);
      if ((await load(target)) === null) return;
      await replies.read(target, signal, show);
      const record = await load(target);
      if (record !== null) show?.(record);
    },

    async cancelCloudChat(target: SessionTarget, signal: AbortSignal, show?: Show): Promise<void> {
      const { client: cloud, scope, take, load, change } = begin(signal);
      const pending = (await load(target))?.pending;
      if (pending === undefined) return;
      const receipt = await take(cloud.cancel(scope(target), pending.id));
      await change(target, (record) => withReceipt(record, receipt), show);
      replies.stopReading(target);
    },
  };
}
export type CloudChats = ReturnType<typeof createCloudPromptActions>;
