// Which draft belongs to which place in the app, and where it is saved.
import { sha256HexOfText } from '../../../../../../lib/sha256';
import { formatSessionTargetKey, parseSessionTargetKey, workTargetFromSnapshotOwner } from '../../../core/session-target';
import { PENDING_ID } from '../../model/pending-first-message';

/** A session's draft, or without a session the home screen's for this workspace. The first message on its way has none. */
export function composerDraftKey(sessionId: string | undefined, workspacePath: string, ownerKey: string | null = null): string | null {
  if (sessionId === PENDING_ID) return null;
  if (!sessionId) return `home:${workspacePath}`;
  const target = workTargetFromSnapshotOwner(ownerKey, sessionId);
  return target === null ? legacyDraftKey(sessionId) : formatSessionTargetKey(target);
}

/** How sessions were named before their computer was part of the name. */
const legacyDraftKey = (sessionId: string) => `session:${sessionId}`;

/** The key under which the draft of a work session lay before; null for every other draft. */
export function legacyKeyOf(ownerKey: string, key: string): string | null {
  const target = parseSessionTargetKey(key);
  if (target?.mode !== 'work') return null;
  const own = workTargetFromSnapshotOwner(ownerKey, target.sessionId);
  return own !== null && formatSessionTargetKey(own) === key ? legacyDraftKey(target.sessionId) : null;
}

export const draftPlace = (ownerKey: string, key: string): string => draftPlaceOf(ownerKey, sha256HexOfText(key));

export const isDraftPlace = (place: string): boolean => /^orvo\.mobile\.draft\.v1\.[\da-f]{64}\.[\da-f]{64}$/.test(place);

export const draftPlaceOf = (ownerKey: string, keyHash: string): string => `orvo.mobile.draft.v1.${sha256HexOfText(ownerKey)}.${keyHash}`;
