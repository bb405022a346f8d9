// Names one conversation on one target: a session on a computer, or a cloud chat.
import { codedError } from '../../../../lib/coded-error';
import { listOf, parseJson, type Unchecked } from '../../../../lib/json';
import { partsOfPcOwner } from './owner-keys';

export interface SessionTarget {
  readonly env: string;
  readonly accountId: string;
  readonly mode: 'work' | 'chat';
  readonly targetType: 'pc' | 'cloud';
  readonly targetId: string;
  readonly sessionId: string;
}

/** Stored and received records are read through this shape. */
type Candidate = Unchecked<SessionTarget>;

const isId = (value: unknown, limit = 512): value is string => typeof value === 'string' && value.trim() !== '' && value.length <= limit;

/** The six fields of a valid candidate in a record of their own, else null. */
export function sessionTargetKey({ env, accountId, mode, targetType, targetId, sessionId }: Candidate): SessionTarget | null {
  if (!isId(env, 200) || !isId(accountId) || !isId(targetId) || !isId(sessionId)) return null;
  if (mode === 'work' && targetType === 'pc') return { env, accountId, mode, targetType, targetId, sessionId };
  if (mode === 'chat' && targetType === 'cloud') return { env, accountId, mode, targetType, targetId, sessionId };
  return null;
}

export function formatSessionTargetKey(candidate: Candidate): string {
  const target = sessionTargetKey(candidate);
  if (target === null) throw codedError('session_target_key_invalid');
  return JSON.stringify([target.env, target.accountId, target.mode, target.targetType, target.targetId, target.sessionId]);
}

export function parseSessionTargetKey(text: string): SessionTarget | null {
  const parts = listOf(parseJson(text));
  const [env, accountId, mode, targetType, targetId, sessionId] = parts;
  return parts.length === 6 ? sessionTargetKey({ env, accountId, mode, targetType, targetId, sessionId }) : null;
}

interface WorkSession {
  readonly env?: unknown;
  readonly accountId?: unknown;
  readonly deviceId?: unknown;
  readonly sessionId?: unknown;
}

/** For records made before there were modes and target types: they all meant a session on a computer. */
export function legacyWorkSessionTarget({ env, accountId, deviceId, sessionId }: WorkSession): SessionTarget | null {
  return sessionTargetKey({ env, accountId, mode: 'work', targetType: 'pc', targetId: deviceId, sessionId });
}

export function conversationWorkTarget(
  row: WorkSession & { readonly mode?: unknown; readonly targetType?: unknown },
): SessionTarget | null {
  const isWork = row.mode === undefined || row.mode === 'work';
  const isPc = row.targetType === undefined || row.targetType === 'pc';
  return isWork && isPc ? legacyWorkSessionTarget(row) : null;
}

export function workTargetFromSnapshotOwner(owner: string | null, sessionId: string): SessionTarget | null {
  const parts = owner === null ? null : partsOfPcOwner(owner);
  return parts === null ? null : legacyWorkSessionTarget({ env: parts[3], accountId: parts[2], deviceId: parts[6], sessionId });
}

/** The key of a session's projection and of its saved copy: the same in every workspace of its computer. */
export function workSessionKey(owner: string | null, sessionId: string): string {
  const target = workTargetFromSnapshotOwner(owner, sessionId);
  return target === null ? sessionId : formatSessionTargetKey(target);
}
