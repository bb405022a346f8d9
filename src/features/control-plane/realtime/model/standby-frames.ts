// Judges a second line of events that waits to take the place of the present one: it has to come from the same run of the
// computer's program, and to go on where the present one stands.
import { isRecord, isWhole } from '../../../../../lib/json';
import { isHeartbeat, sequenceOf, type EngineEnvelope, type RealtimeFrame } from './realtime-frame';

export type StandbyFault =
  | 'standby_invalid_frame'
  /** The computer's log does not reach back to where the line should go on. */
  | 'standby_stream_reset'
  /** Nobody could tell whether the other line has brought it already. */
  | 'standby_unsequenced_business'
  | 'standby_boot_changed';

/** "proof": the line belongs to this run of the program. */
type StandbyVerdict = 'pass' | 'proof' | StandbyFault;

export function judgeStandbyFrame({ event, data, id }: RealtimeFrame, boot: string): StandbyVerdict {
  const envelope = envelopeIn(data);
  if (envelope === undefined) return 'standby_invalid_frame';
  const { type, baseline } = envelope;
  if (type === 'stream.reset') return 'standby_stream_reset';
  if (type === 'server.connected') return 'pass';
  const seq = sequenceOf(envelope, id);
  if (!isHeartbeat(event, envelope)) {
    const isNumbered = typeof type === 'string' && isWhole(seq);
    return isNumbered || type === 'queue.snapshot' ? 'pass' : 'standby_unsequenced_business';
  }
  if (baseline !== true) return 'pass';
  const { boot: told } = envelope;
  if (typeof told !== 'string' || told === '' || told.trim() !== told || seq === undefined) return 'standby_invalid_frame';
  return told === boot ? 'proof' : 'standby_boot_changed';
}

function envelopeIn(data: RealtimeFrame['data']): EngineEnvelope | undefined {
  try {
    const envelope: unknown = typeof data === 'string' ? JSON.parse(data) : data;
    return isRecord(envelope) ? envelope : undefined;
  } catch {
    return undefined;
  }
}
