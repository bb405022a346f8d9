// One chat with the cloud as the phone keeps it, and how prompts, receipts and replies change it.
//
//   written ──▶ pending ──accepted──▶ pending, with its receipt ──any other receipt──▶ answered, stopped or refused
import { codedError } from '../../../../../lib/coded-error';
import { firstUnits } from '../../../../../lib/cut-text';
import { fieldsOf, isRecord, isText, listOf, present, textOr } from '../../../../../lib/json';
import type { SessionTarget } from '../../core/session-target';

/** A reply. What else the cloud says of it is kept as it is. */
interface CloudChatEvent {
  readonly id: string;
  /** The prompt that it answers. */
  readonly request_id: string;
  readonly text: string;
  readonly [field: string]: unknown;
}

export interface CloudChatReceipt {
  readonly request_id: string;
  /** "accepted" while it is being answered, "completed" afterwards; any other is final, too. */
  readonly state: string;
  readonly cursor?: string;
}

interface CloudChatPrompt {
  readonly id: string;
  readonly text: string;
}

interface PendingPrompt extends CloudChatPrompt {
  readonly receipt?: CloudChatReceipt;
}

export interface CloudChatRecord {
  readonly target: SessionTarget;
  /** Up to where replies have been read. */
  readonly cursor: string;
  readonly title: string;
  readonly messages: readonly CloudChatEvent[];
  readonly prompts: readonly CloudChatPrompt[];
  readonly pending?: PendingPrompt;
  /** Of the last prompt that was pending. */
  readonly lastReceipt?: CloudChatReceipt;
}

const LONGEST_TITLE = 80;

const isEvent = (value: unknown): value is CloudChatEvent => {
  const { id, request_id, text } = fieldsOf(value);
  return isText(id) && isText(request_id) && isText(text);
};
const isPrompt = (value: unknown): value is PendingPrompt => {
  const { id, text } = fieldsOf(value);
  return isText(id) && isText(text);
};
const isReceipt = (value: unknown): value is CloudChatReceipt => {
  const { request_id, state } = fieldsOf(value);
  return isText(request_id) && isText(state);
};

/** A saved record. What is damaged in it is left out. */
export function savedRecord({ target, ...saved }: { readonly target: SessionTarget; readonly [field: string]: unknown }): CloudChatRecord {
  const { cursor, title, messages, prompts, pending, lastReceipt } = saved;
  return {
    target,
    cursor: textOr(cursor, ''),
    title: textOr(title, ''),
    messages: listOf(messages).filter(isEvent),
    prompts: listOf(prompts).filter(isPrompt),
    ...present({
      pending: isPrompt(pending) ? pending : undefined,
      lastReceipt: isReceipt(lastReceipt) ? lastReceipt : undefined,
    }),
  };
}

/** While a prompt is pending nothing else is written: whoever sends goes on with that one. */
export function withPrompt(
  record: CloudChatRecord,
  text: string,
  id: string,
): CloudChatRecord & Required<Pick<CloudChatRecord, 'pending'>> {
  const { pending, prompts, title } = record;
  if (pending !== undefined) return { ...record, pending };
  if (text === '') throw codedError('cloud_chat_empty_prompt');
  const prompt = { id, text };
  return { ...record, title: title || firstUnits(text, LONGEST_TITLE), prompts: [...prompts, prompt], pending: prompt };
}

export function withReceipt(record: CloudChatRecord, receipt: CloudChatReceipt): CloudChatRecord {
  const { pending, ...rest } = record;
  if (pending?.id !== receipt.request_id) return record;
  return receipt.state === 'accepted' ? { ...record, pending: { ...pending, receipt } } : { ...rest, lastReceipt: receipt };
}

/** A reply that comes again stands where it stood. */
export function withEvents(record: CloudChatRecord, events: unknown, cursor: unknown): CloudChatRecord {
  if (!Array.isArray(events) || !events.every((event) => isRecord(event) && isEvent(event)) || !isText(cursor))
    throw codedError('cloud_chat_invalid_event');
  const messages = new Map([...record.messages, ...(events as readonly CloudChatEvent[])].map((event) => [event.id, event]));
  return { ...record, cursor, messages: [...messages.values()] };
}

/** Whether the draft is just the last prompt, which was answered meanwhile: sent again it would stand there twice. */
export function isAnswered({ pending, lastReceipt, prompts }: CloudChatRecord, draft: string): boolean {
  const last = prompts.at(-1);
  if (pending !== undefined || last === undefined || lastReceipt?.state !== 'completed') return false;
  return lastReceipt.request_id === last.id && draft.trim() === last.text;
}
