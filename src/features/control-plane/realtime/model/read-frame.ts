import { isRecord, isWhole } from '../../../../../lib/json';
import { utf8ByteLength } from '../../../../../lib/utf8';
import { sequenceOf, sequenceOfId } from './realtime-frame';
import type { EngineEnvelope, RealtimeFrame } from './realtime-frame';

export interface ReadFrame {
  readonly envelope: EngineEnvelope;
  readonly seq: number | undefined;
  readonly bytes: number;
}

/** A frame that holds no envelope, with its number if that can still be told. */
interface UnreadableFrame {
  readonly envelope: undefined;
  readonly seq: number | undefined;
}

/** What a frame holds; undefined for a ping whose text means nothing. Never throws. */
export function readFrame({ event, data, id }: RealtimeFrame, maxFrameBytes: number): ReadFrame | UnreadableFrame | undefined {
  const unreadable = { envelope: undefined, seq: isRecord(data) && isWhole(data['seq']) ? data['seq'] : sequenceOfId(id) };
  let bytes: number;
  let envelope: unknown = data;
  try {
    bytes = utf8ByteLength(typeof data === 'string' ? data : JSON.stringify(data));
  } catch {
    return unreadable;
  }
  if (bytes > maxFrameBytes) return unreadable;
  try {
    if (typeof data === 'string') envelope = JSON.parse(data);
  } catch {
    return event === 'ping' ? undefined : unreadable;
  }
  return isRecord(envelope) ? { envelope, seq: sequenceOf(envelope, id), bytes } : unreadable;
}
