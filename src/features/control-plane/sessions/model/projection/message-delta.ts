// Streamed text of an older engine, piece by piece. Whoever joins a message that is already streaming gets the text so far with
// its start, and then some of it again: repeated pieces are recognised and skipped.
import { setEntry } from '../../../../../../lib/growing-map';
import { isName, type JsonRecord } from '../../../../../../lib/json';
import { withMember } from '../../../../../../lib/set-members';
import { clearRetryState, type PartSnapshot, type SessionProjection } from './session-projection';
import type { Message, MessagePart } from './session-records';
import { partSnapshotKey, upsertMessage } from './upsert-message';

interface MessageDelta {
  readonly messageId: string;
  readonly partId: string;
  readonly partType: 'text' | 'thinking';
  readonly delta: string;
}

/** Undefined when there is nothing to add, or nothing to add it to. */
function readMessageDelta({ messageId, partId, partType, delta }: JsonRecord): MessageDelta | undefined {
  if (!isName(messageId) || !isName(partId) || !isName(delta)) return undefined;
  return { messageId, partId, partType: partType === 'thinking' ? partType : 'text', delta };
}

export const isTextPart = ({ kind }: MessagePart) => kind === 'text' || kind === 'thinking';

/** How far into `text` the repetition has come with this delta; undefined when the delta is new. */
function replayedBy(delta: string, text: string, replayed: number): number | undefined {
  if (text.startsWith(delta, replayed)) return replayed + delta.length;
  if (text.startsWith(delta)) return delta.length;
  const last = text.lastIndexOf(delta);
  return last < 0 ? undefined : last + delta.length;
}

/** What follows `text` in the pieces that were told since it was read; undefined as long as all of them may be in it. */
function newSince(text: string, told: string, before: number): string | undefined {
  if (text.includes(told)) return undefined;
  let known = Math.min(text.length, told.length);
  while (!text.endsWith(told.slice(0, known))) known--;
  // The line may have begun anew behind what was read.
  return told.slice(Math.max(known, before));
}

function withDelta(parts: readonly MessagePart[], { partId, partType, delta }: MessageDelta): readonly MessagePart[] {
  if (!parts.some(({ id }) => id === partId)) return [...parts, { kind: partType, id: partId, text: delta }];
  return parts.map((part) => (part.id === partId && isTextPart(part) ? { ...part, text: (part.text ?? '') + delta } : part));
}

export function applyMessageDelta(before: SessionProjection, data: JsonRecord, ts: number): SessionProjection {
  const delta = readMessageDelta(data);
  if (delta === undefined) return before;
  const { messageId, partId } = delta;
  const { outputStartedAt } = before;
  const projection: SessionProjection = {
    ...clearRetryState(before),
    outputStartedAt: outputStartedAt.has(messageId) ? outputStartedAt : setEntry(outputStartedAt, messageId, ts),
  };
  const message = projection.messages.get(messageId);
  if (message === undefined) {
    const started: Message = { id: messageId, sessionId: '', role: 'assistant', parts: withDelta([], delta), createdAt: ts };
    return { ...upsertMessage(projection, started), streaming: withMember(projection.streaming, messageId) };
  }
  const key = partSnapshotKey(messageId, partId);
  const snapshot = projection.partSnapshots.get(key);
  const part = message.parts.find(({ id }) => id === partId);
  const text = part !== undefined && isTextPart(part) ? (part.text ?? '') : '';
  const withSnapshot = (state: SessionProjection, next: PartSnapshot): SessionProjection => ({
    ...state,
    partSnapshots: setEntry(state.partSnapshots, key, next),
  });
  const add = (piece: string): SessionProjection => {
    const stored = upsertMessage(projection, { ...message, parts: withDelta(message.parts, { ...delta, delta: piece }) });
    return message.role === 'assistant' ? { ...stored, streaming: withMember(stored.streaming, messageId) } : stored;
  };
  if (snapshot === undefined || text === '') return add(delta.delta);
  if ('told' in snapshot) {
    const told = snapshot.told + delta.delta;
    const piece = newSince(text, told, snapshot.before);
    return piece === undefined ? withSnapshot(projection, { ...snapshot, told }) : add(piece);
  }
  const replayed = replayedBy(delta.delta, text, snapshot.replayed);
  return withSnapshot(replayed === undefined ? add(delta.delta) : projection, { ...snapshot, replayed: replayed ?? 0 });
}
