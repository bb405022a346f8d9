// The line between a phone and the link service, without the line: what each frame and each deadline means.
//
//   connecting ──ready──▶ ready, as long as pings come ──▶ ended, for one reason and for good
import { fieldsOf, isName, isNumber, isRecord, isText, isWhole, type JsonRecord, numberOr, parseJson, textOr } from '../../lib/json';
import { utf8ByteLength } from '../../lib/utf8';

/** Why a line has ended. */
export type LinkEnd =
  | 'connect-failed'
  | 'ready-timeout'
  | 'lease-expired'
  | 'grant-expired'
  | 'server-error'
  | 'protocol-mismatch'
  | 'fenced'
  | 'revoked';

interface Ready {
  readonly writerId: string;
  readonly generation: string;
  readonly incarnation: string;
  readonly heartbeatMs: number;
}

export interface LinkControlSession {
  readonly deviceId: string;
  readonly grantExpiresAt: number;
  readonly ready: Ready | null;
  /** By then the service must have said something more. */
  readonly deadline: number;
  /** No signals pass, in either direction. */
  readonly isDegraded: boolean;
  /** The newest signals that have come: each counts once. */
  readonly seen: readonly string[];
  readonly end: LinkEnd | null;
}

export interface LinkSignal {
  readonly signalId: string;
  readonly attemptId: string;
  readonly fromDeviceId: string;
  readonly fromRole: string;
  readonly payload: JsonRecord;
}

interface Step {
  readonly session: LinkControlSession;
  /** To be said at once. */
  readonly reply?: JsonRecord;
  readonly signal?: LinkSignal;
}

interface LinkSignalRequest {
  readonly toDeviceId: string;
  readonly attemptId: string;
  readonly signalId: string;
  readonly expiresAt: number;
  readonly payload: JsonRecord;
}

export const LINK_CONTROL_PROTOCOL = '2';
const READY_MS = 10_000;
/** Two missed pings are forgiven. */
const LEASE_HEARTBEATS = 3;
const MOST_SEEN = 256;
const LONGEST_FRAME = 65_536;
const LONGEST_PAYLOAD = 49_152;

const isId = (value: unknown): value is string => isText(value) && /^[A-Za-z0-9._:-]{1,128}$/.test(value);
const isSpoken = (value: unknown): value is string => isName(value) && value.trim() !== '';

export const openLinkSession = (deviceId: string, grantExpiresAt: number, now: number): LinkControlSession => ({
  deviceId,
  grantExpiresAt,
  ready: null,
  deadline: now + READY_MS,
  isDegraded: false,
  seen: [],
  end: null,
});

const ended = (session: LinkControlSession, end: LinkEnd): Step => ({ session: { ...session, end } });

/** Ends a line that has been silent for too long. */
export function checkDeadline(session: LinkControlSession, now: number): LinkControlSession {
  if (session.end !== null || now < session.deadline) return session;
  const end = session.ready === null ? 'ready-timeout' : now >= session.grantExpiresAt ? 'grant-expired' : 'lease-expired';
  return { ...session, end };
}

function becomeReady(session: LinkControlSession, frame: JsonRecord, now: number): Step {
  const { writer_id: writerId, incarnation, generation, instance_id: instanceId } = frame;
  const { presence_expires_at: lease, heartbeat_ms: heartbeatMs } = frame;
  const isOurs = frame['protocol'] === LINK_CONTROL_PROTOCOL && frame['role'] === 'phone' && frame['device_id'] === session.deviceId;
  const isNamed = isSpoken(writerId) && isSpoken(incarnation) && isSpoken(instanceId) && isText(generation) && /^\d+$/.test(generation);
  const isTimed = isWhole(lease) && lease > now && lease <= session.grantExpiresAt;
  if (!isOurs || !isNamed || !isTimed || !isWhole(heartbeatMs) || heartbeatMs < 1000 || heartbeatMs > 60_000)
    return ended(session, 'protocol-mismatch');
  return { session: { ...session, ready: { writerId, generation, incarnation, heartbeatMs }, deadline: lease } };
}

function acceptSignal(session: LinkControlSession, ready: Ready, frame: JsonRecord, now: number): Step {
  const { signal_id: signalId, attempt_id: attemptId, expires_at: expiresAt } = frame;
  const isForUs = [
    [frame['target_writer_id'], ready.writerId],
    [frame['target_incarnation'], ready.incarnation],
    [frame['target_generation'], ready.generation],
  ].every(([target, own]) => !isName(target) || target === own);
  const isLate = isNumber(expiresAt) && expiresAt > 0 && expiresAt <= now;
  if (session.isDegraded || !isId(signalId) || !isId(attemptId) || !isForUs || isLate || session.seen.includes(signalId))
    return { session };
  return {
    session: { ...session, seen: [...session.seen, signalId].slice(-MOST_SEEN) },
    signal: {
      signalId,
      attemptId,
      fromDeviceId: textOr(frame['from_device_id'], ''),
      fromRole: textOr(frame['from_role'], 'unknown'),
      payload: fieldsOf(frame['payload']),
    },
  };
}

/** What the service says. A frame that means nothing changes nothing. */
export function receiveLinkFrame(before: LinkControlSession, text: string, now: number): Step {
  const session = checkDeadline(before, now);
  const frame = utf8ByteLength(text) > LONGEST_FRAME ? undefined : parseJson(text);
  if (session.end !== null || !isRecord(frame)) return { session };
  const { type } = frame;
  const { ready } = session;
  if (type === 'error') return ended(session, 'server-error');
  if (ready === null) return type === 'ready' ? becomeReady(session, frame, now) : { session };
  if (type === 'fenced') return ended(session, 'fenced');
  if (type === 'degraded') return { session: { ...session, isDegraded: true } };
  if (type === 'signal') return acceptSignal(session, ready, frame, now);
  if (type !== 'ping') return { session };
  const deadline = Math.min(session.grantExpiresAt, now + ready.heartbeatMs * LEASE_HEARTBEATS);
  return { session: { ...session, deadline }, reply: { type: 'pong', at: numberOr(frame['at'], now) } };
}

/** The frame of a signal for the computer, or why none can go now. */
export function linkSignalFrame(
  session: LinkControlSession,
  request: LinkSignalRequest,
  now: number,
): { readonly text: string } | { readonly refused: string } {
  const { toDeviceId, attemptId, signalId, expiresAt, payload } = request;
  const { ready, end } = session;
  if (ready === null || end !== null) return { refused: 'not-ready' };
  if (session.isDegraded) return { refused: 'degraded' };
  if (now >= session.grantExpiresAt) return { refused: 'grant-expired' };
  if (now >= session.deadline) return { refused: 'lease-expired' };
  const names = { to_device_id: toDeviceId, to_role: 'pc', attempt_id: attemptId, signal_id: signalId };
  const text = JSON.stringify({ type: 'signal', ...names, generation: ready.generation, expires_at: expiresAt, payload });
  const isSound = [toDeviceId, attemptId, signalId].every(isId) && utf8ByteLength(JSON.stringify(payload)) <= LONGEST_PAYLOAD;
  return isSound && utf8ByteLength(text) <= LONGEST_FRAME ? { text } : { refused: 'invalid-signal' };
}
