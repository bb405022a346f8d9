// What the phone keeps of the computer's work sessions: their last messages in short, and from where to read on.
import { fieldsOf, isRecord, parseJson, present, textOr } from '../../../../../lib/json';
import { entryOf } from '../../../../../lib/records';
import { utf8ByteLength } from '../../../../../lib/utf8';
import type { WorkBatch, WorkBatchCursor, WorkBatchMessage, WorkBatchSession } from '../../../../../shared/agent-contract/work-batch';

interface WorkHistorySession {
  readonly title?: string;
  readonly directory?: string;
  /** The JSON text of a `WorkBatchCursor`. */
  readonly cursor: string;
  /** In their order, oldest first. */
  readonly messages: readonly WorkHistoryMessage[];
  readonly lastReadAt: number;
}

/** A preview of a message; its whole text was never read. */
interface WorkHistoryMessage extends WorkBatchMessage {
  readonly bodyLoaded: false;
}

export interface WorkHistory {
  readonly sessions: Readonly<Record<string, WorkHistorySession>>;
  /** Sessions that the computer did not deliver last time. */
  readonly unavailable: readonly string[];
  readonly more: boolean;
  readonly synchronizedAt: number;
}

export type WorkCursors = Readonly<Record<string, WorkBatchCursor>>;

export const nothingKept: WorkHistory = { sessions: {}, unavailable: [], more: false, synchronizedAt: 0 };

const MOST_SESSIONS = 50;
const MOST_MESSAGES = 50;

function joinSession(known: WorkHistorySession | undefined, batch: WorkBatchSession, now: number): WorkHistorySession {
  const messages = new Map((batch.reset ? [] : (known?.messages ?? [])).map((message) => [message.id, message]));
  for (const id of batch.removed) messages.delete(id);
  for (const message of batch.messages) messages.set(message.id, { ...message, bodyLoaded: false });
  return {
    ...present({ title: batch.title ?? known?.title, directory: batch.directory ?? known?.directory }),
    cursor: JSON.stringify(batch.cursor),
    messages: [...messages.values()].sort((a, b) => a.ordinal - b.ordinal).slice(-MOST_MESSAGES),
    lastReadAt: now,
  };
}

/** When there are more than the phone keeps, those of the batch stay, then those of the list of conversations in its order. */
export function joinBatch(
  { sessions: known }: WorkHistory,
  { sessions: read, unavailable, more }: WorkBatch,
  now: number,
  listed: readonly string[] = [],
): WorkHistory {
  const changed = read.map((batch) => [batch.sessionId, joinSession(entryOf(known, batch.sessionId), batch, now)] as const);
  const sessions = new Map([...Object.entries(known), ...changed]);
  const order = [...new Set([...changed.map(([id]) => id), ...listed, ...sessions.keys()])].filter((id) => sessions.has(id));
  for (const id of order.slice(MOST_SESSIONS)) sessions.delete(id);
  return { sessions: Object.fromEntries(sessions), unavailable, more, synchronizedAt: now };
}

const isSound = (entry: readonly [string, unknown]): entry is [string, WorkHistorySession] => {
  const { cursor, messages } = fieldsOf(entry[1]);
  return isRecord(parseJson(textOr(cursor, ''))) && Array.isArray(messages);
};

/** What it does not hold as it should is read from the computer again. */
export function readWorkHistoryText(text: string | null): WorkHistory {
  const value = parseJson(text);
  if (!isRecord(value) || !isRecord(value['sessions'])) return nothingKept;
  const sessions = Object.fromEntries(Object.entries(value['sessions']).filter(isSound));
  return { ...nothingKept, ...(value as Partial<WorkHistory>), sessions };
}

export const cursorsOf = ({ sessions }: WorkHistory): WorkCursors =>
  Object.fromEntries(Object.entries(sessions).map(([id, { cursor }]) => [id, fieldsOf(JSON.parse(cursor)) as unknown as WorkBatchCursor]));

/** Whether the cursors of all sessions go into the address of one question. */
export function fitOneQuestion(cursors: WorkCursors): boolean {
  const text = JSON.stringify(cursors);
  return Object.keys(cursors).length <= 256 && utf8ByteLength(text) <= 48_000 && encodeURIComponent(text).length <= 12_000;
}

/** Two batches with the same mark bring nothing new. */
export const markOf = ({ sessions }: WorkBatch): string => JSON.stringify(sessions.map(({ sessionId, cursor }) => [sessionId, cursor]));
