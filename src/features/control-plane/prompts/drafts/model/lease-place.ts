// Where the copy of an attachment lies. Owner and lease are hashed, so a recorded place can always be computed again.
import { readUrl } from '../../../../../../lib/read-url';
import { sha256HexOfText } from '../../../../../../lib/sha256';
import { DraftIntegrityError } from '../../model/draft-integrity-error';

export const isLeaseId = (value: string): boolean => /^[\w.-]{8,128}$/.test(value);

/** Of one owner, below the phone's documents. */
export const copyDirectory = (ownerKey: string): string => `orvo-draft-bytes/${sha256HexOfText(ownerKey)}/`;

export function copyHash(leaseId: string): string {
  if (!isLeaseId(leaseId)) throw new DraftIntegrityError('draft_lease_path_invalid');
  return sha256HexOfText(leaseId);
}

const CONTAINER =
  /(?<=\/Containers\/Data\/Application\/)[\dA-Fa-f]{8}(?:-[\dA-Fa-f]{4}){3}-[\dA-Fa-f]{12}(?=\/Documents\/orvo-draft-bytes\/[\da-f]{64}\/[\da-f]{64}\.bin$)/;

/**
 * Whether the system has moved the copy: the recorded place differs from the computed one in the app's container alone. Any
 * other difference is refused, and so is this one where the system never moves an app.
 */
export function resolveDraftByteLocation(recorded: string, computed: string, mayRelocate: boolean): boolean {
  if (recorded === computed) return false;
  const isMoved =
    mayRelocate &&
    [recorded, computed].every((uri) => isPlainFileUri(uri) && CONTAINER.test(uri)) &&
    recorded.replace(CONTAINER, '') === computed.replace(CONTAINER, '');
  if (!isMoved) throw new DraftIntegrityError('draft_lease_path_invalid');
  return true;
}

/** No host, no query, and nothing in it that could be read as another path. */
function isPlainFileUri(uri: string): boolean {
  return uri.startsWith('file:///') && !/[\0- ?#\\]|%(?:2e|2f|5c|00)/i.test(uri) && readUrl(uri)?.href === uri;
}
