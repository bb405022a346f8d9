// The copies of attachments' bytes that the phone keeps for one owner, and who holds each of them.
//
//   copying ──▶ ready ──last holder gone──▶ released ──file deleted──▶ gone
import { isNameUpTo, isRecord, isText, isWhole, parseJson } from '../../../../../../lib/json';
import type { Unchecked } from '../../../../../../lib/json';
import { isSha256, sha256HexOfText } from '../../../../../../lib/sha256';
import { DraftIntegrityError } from '../../model/draft-integrity-error';
import type { AttachmentLease } from '../../model/prompt-attachment';
import { isLeaseId } from './lease-place';

/** The largest copy, and all copies of all owners together: 4 GiB. */
export const DRAFT_BYTE_MAX_BYTES = 4_294_967_296;
/** The phone keeps so much free. */
export const FREE_MARGIN_BYTES = 16_777_216;

export const LEASE_INDEX_PLACE = 'orvo.mobile.draft-leases.v1.index';
export const journalPlace = (ownerKey: string): string => `orvo.mobile.draft-leases.v1.${sha256HexOfText(ownerKey)}`;

export interface Lease {
  readonly leaseId: string;
  readonly uri: string;
  readonly size: number;
  readonly state: 'copying' | 'ready' | 'released';
  /** Drafts and prompts, by `draftHolder` and `outboxHolder`. */
  readonly holders: readonly string[];
  readonly sha256?: string;
  /** Of the same shared file a draft gets one copy. */
  readonly shareImport?: ShareImport;
}

export type ReadyLease = Lease & { readonly state: 'ready'; readonly sha256: string };

export interface ShareImport {
  readonly id: string;
  readonly draftKeyHash: string;
}

export type Leases = Readonly<Record<string, Lease>>;

export const draftHolder = (key: string): string => `draft:${sha256HexOfText(key)}`;
export const outboxHolder = (clientRequestId: string): string => `outbox:${clientRequestId}`;

export const isReady = (lease: Lease | undefined): lease is ReadyLease => lease?.state === 'ready';

export const sameShare = (a: ShareImport | undefined, b: ShareImport): boolean => a?.id === b.id && a.draftKeyHash === b.draftKeyHash;

export const toLocalRef = (ownerKey: string, { leaseId, uri, size, sha256 }: ReadyLease): AttachmentLease => ({
  schema: 1,
  ownerKey,
  leaseId,
  uri,
  size,
  sha256,
});

export function decodeLeaseIndex(text: string | null): readonly string[] {
  if (text === null) return [];
  const { schema, owners } = recordOf(text, 'draft_lease_index_integrity');
  const isSound = schema === 1 && Array.isArray(owners) && owners.every((owner) => isText(owner) && owner !== '');
  if (!isSound) throw new DraftIntegrityError('draft_lease_index_integrity');
  return Array.from(new Set(owners as readonly string[]));
}

export const encodeLeaseIndex = (owners: readonly string[]): string => JSON.stringify({ schema: 1, owners });

/** Damaged journals are refused, never repaired: every file in them may be somebody's last copy. */
export function decodeLeases(text: string | null, ownerKey: string): Leases {
  if (text === null) return {};
  const { schema, leases, ...journal } = recordOf(text, 'draft_lease_integrity');
  if (schema !== 1 || journal['ownerKey'] !== ownerKey || !isRecord(leases)) throw new DraftIntegrityError('draft_lease_integrity');
  const shares = Object.entries(leases).flatMap(([id, lease]) => {
    if (!isLease(lease) || lease.leaseId !== id) throw new DraftIntegrityError('draft_lease_integrity');
    return lease.shareImport === undefined ? [] : JSON.stringify([lease.shareImport.draftKeyHash, lease.shareImport.id]);
  });
  if (new Set(shares).size !== shares.length) throw new DraftIntegrityError('draft_lease_integrity');
  return leases as Leases;
}

export const encodeLeases = (ownerKey: string, leases: Leases): string => JSON.stringify({ schema: 1, ownerKey, leases });

function recordOf(text: string, code: string): Readonly<Record<string, unknown>> {
  const value = parseJson(text);
  if (!isRecord(value)) throw new DraftIntegrityError(code);
  return value;
}

export const isShareId = isNameUpTo(512);

function isLease(value: unknown): value is Lease {
  if (!isRecord(value)) return false;
  const { leaseId, uri, size, state, holders, sha256, shareImport }: Unchecked<Lease> = value;
  const isShare = isRecord(shareImport) && isShareId(shareImport['id']) && isSha256(shareImport['draftKeyHash']);
  return (
    isText(leaseId) &&
    isLeaseId(leaseId) &&
    isText(uri) &&
    isWhole(size) &&
    size <= DRAFT_BYTE_MAX_BYTES &&
    (state === 'copying' || state === 'ready' || state === 'released') &&
    Array.isArray(holders) &&
    holders.every(isText) &&
    (sha256 === undefined ? state !== 'ready' : isSha256(sha256)) &&
    (shareImport === undefined || isShare)
  );
}
