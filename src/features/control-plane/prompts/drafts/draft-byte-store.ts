// Copies of what the user attached, so that it can be sent, retried and restored when the original is long gone. Drafts and
// prompts hold a copy; it is deleted when nobody holds it any more.
import type { Clock } from '../../../../../lib/clock';
import { isWhole, present } from '../../../../../lib/json';
import type { Random } from '../../../../../lib/random';
import { sha256HexOfText } from '../../../../../lib/sha256';
import type { ContentCache } from '../../../../platform/content-cache/port';
import { DraftIntegrityError } from '../model/draft-integrity-error';
import { isRequestId } from '../model/outbox-entry';
import type { AttachmentLease } from '../model/prompt-attachment';
import type { CopyPlace, DraftFiles } from './draft-files';
import { createLeaseBook } from './lease-book';
import type { LeaseJournal } from './lease-book';
import {
  DRAFT_BYTE_MAX_BYTES,
  draftHolder,
  FREE_MARGIN_BYTES,
  isReady,
  isShareId,
  LEASE_INDEX_PLACE,
  outboxHolder,
  sameShare,
  toLocalRef,
} from './model/lease';
import type { Lease, ReadyLease, ShareImport } from './model/lease';

interface DraftByteDeps {
  readonly cache: ContentCache;
  readonly files: DraftFiles;
  readonly clock: Pick<Clock, 'wall'>;
  readonly random: Random;
  /** All copies of all owners together. */
  readonly maximumBytes?: number;
}

/** Whether somebody still needs a copy; null when that cannot be said for sure. */
export type IsNeeded = (lease: AttachmentLease & Pick<Lease, 'holders'>) => Promise<boolean | null>;

export interface Recovered {
  readonly removed: number;
  readonly preserved: number;
  /** Kept because nobody could say whose they are. */
  readonly unknown: number;
}

export type DraftByteStore = ReturnType<typeof createDraftByteStore>;

export function createDraftByteStore({ cache, files, clock, random, maximumBytes = DRAFT_BYTE_MAX_BYTES }: DraftByteDeps) {
  const book = createLeaseBook(cache, files);
  let created = 0;
  /** Made by this process: whoever asked for them may not have put them into a draft yet. */
  const allocated = new Set<string>();

  /** One piece of work at a time, for all owners. */
  const inTurn = <T>(work: () => Promise<T>): Promise<T> => cache.takeTurn(LEASE_INDEX_PLACE, work);

  const checkCopy = async (lease: ReadyLease, place: CopyPlace, withDigest = true) => {
    if (place.relocated) return files.verifyOwnedDraft(lease, place);
    const isUnchanged = (await files.size(place.uri)) === lease.size && (!withDigest || (await files.hash(place.uri)) === lease.sha256);
    if (!isUnchanged) throw new DraftIntegrityError('draft_attachment_missing_or_changed');
  };

  const requireRoom = async (size: number) => {
    let taken = size;
    for (const owner of await book.owners()) for (const lease of (await book.open(owner)).all()) taken += lease.size;
    if (taken > maximumBytes || (await files.freeBytes()) < size + FREE_MARGIN_BYTES)
      throw new DraftIntegrityError('draft_attachment_quota');
  };

  const newLeaseId = (journal: LeaseJournal): string => {
    const id = `blob-${clock.wall().toString(36)}-${++created}-${random().toString(36).slice(2, 12)}`;
    return journal.has(id) ? newLeaseId(journal) : id;
  };

  const copyAnew = async (journal: LeaseJournal, source: string, size: number, holder: string, shareImport?: ShareImport) => {
    const { ownerKey } = journal;
    await requireRoom(size);
    await book.addOwner(ownerKey);
    const leaseId = newLeaseId(journal);
    const uri = files.uriOf(ownerKey, leaseId);
    if ((await files.size(uri)) !== null) throw new DraftIntegrityError('draft_copy_collision');
    const begun: Lease = { leaseId, uri, size, state: 'copying', holders: [holder], ...present({ shareImport }) };
    allocated.add(leaseId);
    await journal.put(begun);
    try {
      const sha256 = await files.copyVerified(source, begun);
      const lease: ReadyLease = { ...begun, state: 'ready', sha256 };
      await journal.put(lease);
      return toLocalRef(ownerKey, lease);
    } catch (error) {
      allocated.delete(leaseId);
      // What cannot be cleared now is cleared by the next start.
      await journal.remove(begun).catch(() => undefined);
      throw error;
    }
  };

  const letGo = async (journal: LeaseJournal, lease: Lease, holder: string) => {
    await journal.letGo(lease, holder);
    if (!journal.has(lease.leaseId)) allocated.delete(lease.leaseId);
  };

  return {
    /** Copies the bytes for a draft. The same shared file is copied for it only once. */
    async retain(ownerKey: string, key: string, source: string, size: number, shareImportId?: string): Promise<AttachmentLease> {
      const isSound = isOwnerAndKey(ownerKey, key) && isWhole(size) && size <= DRAFT_BYTE_MAX_BYTES;
      if (!isSound) throw new DraftIntegrityError('draft_attachment_size');
      if (shareImportId !== undefined && !isShareId(shareImportId)) throw new DraftIntegrityError('draft_share_import_invalid');
      const share = shareImportId === undefined ? undefined : { id: shareImportId, draftKeyHash: sha256HexOfText(key) };
      return inTurn(async () => {
        const journal = await book.open(ownerKey);
        const known = share && journal.all().find(({ shareImport }) => sameShare(shareImport, share));
        if (known !== undefined && known.size !== size) throw new DraftIntegrityError('draft_share_import_conflict');
        if (isReady(known)) {
          const place = journal.locate(known);
          await checkCopy(known, place);
          await journal.hold(known, draftHolder(key));
          return toLocalRef(ownerKey, { ...known, uri: place.uri });
        }
        // An end of the app interrupted the copy.
        if (known !== undefined) await journal.remove(known);
        return copyAnew(journal, source, size, draftHolder(key), share);
      });
    },

    async findShareImport(ownerKey: string, key: string, shareImportId: string): Promise<AttachmentLease | null> {
      if (!isOwnerAndKey(ownerKey, key) || !isShareId(shareImportId)) throw new DraftIntegrityError('draft_share_import_invalid');
      const share = { id: shareImportId, draftKeyHash: sha256HexOfText(key) };
      return inTurn(async () => {
        const journal = await book.open(ownerKey);
        const lease = journal.all().find((one) => isReady(one) && sameShare(one.shareImport, share));
        if (!isReady(lease)) return null;
        const place = journal.locate(lease);
        await files.verifyOwnedDraft(lease, place);
        return toLocalRef(ownerKey, { ...lease, uri: place.uri });
      });
    },

    /** Answers the copy, with the place where it lies now, if it is still as it was made. Without the digest only its size is compared. */
    resolve: (ref: AttachmentLease, withDigest = true): Promise<AttachmentLease> =>
      inTurn(async () => {
        const { lease, place } = (await book.open(ref.ownerKey)).find(ref);
        await checkCopy(lease, place, withDigest);
        return { ...ref, uri: place.uri };
      }),

    /** From now on a prompt holds the copy, too. */
    async retainOutbox(ref: AttachmentLease, clientRequestId: string): Promise<void> {
      if (!isRequestId(clientRequestId)) throw new DraftIntegrityError('draft_outbox_id');
      await inTurn(async () => {
        const journal = await book.open(ref.ownerKey);
        const { lease, place } = journal.find(ref);
        await files.verifyOwnedDraft(lease, place);
        await journal.hold(lease, outboxHolder(clientRequestId));
      });
    },

    /** A draft gets back what a prompt holds. */
    holdForDraft: (ref: AttachmentLease, key: string): Promise<void> =>
      inTurn(async () => {
        const journal = await book.open(ref.ownerKey);
        await journal.hold(journal.find(ref).lease, draftHolder(key));
      }),

    releaseDraft: (ref: AttachmentLease, key: string): Promise<void> =>
      inTurn(async () => {
        const journal = await book.open(ref.ownerKey);
        const lease = journal.all().find(({ leaseId }) => leaseId === ref.leaseId);
        if (lease === undefined) return;
        if (isReady(lease)) journal.find(ref);
        await letGo(journal, lease, draftHolder(key));
      }),

    /** Whatever the prompt held. */
    releaseOutbox: (ownerKey: string, clientRequestId: string): Promise<void> =>
      inTurn(async () => {
        const journal = await book.open(ownerKey);
        for (const lease of journal.all()) await letGo(journal, lease, outboxHolder(clientRequestId));
      }),

    /** Deletes what nobody needs. `prepare` runs when no other work on the copies is under way. */
    recover: (prepare: () => Promise<IsNeeded>): Promise<Recovered> =>
      inTurn(async () => {
        const isNeeded = await prepare();
        const count = { removed: 0, preserved: 0, unknown: 0 };
        for (const ownerKey of await book.owners()) {
          const journal = await book.open(ownerKey).catch(() => undefined);
          if (journal === undefined) count.unknown++;
          for (const lease of journal?.all() ?? []) {
            const isKept = allocated.has(lease.leaseId) || (isReady(lease) && lease.shareImport !== undefined);
            const needed = isKept || (isReady(lease) ? isNeeded({ ...toLocalRef(ownerKey, lease), holders: lease.holders }) : false);
            try {
              const answer = await needed;
              if (answer === false) await journal?.remove(lease);
              count[answer === null ? 'unknown' : answer ? 'preserved' : 'removed']++;
            } catch {
              count.unknown++;
            }
          }
        }
        return count;
      }),
  };
}

const isOwnerAndKey = (ownerKey: string, key: string) => ownerKey !== '' && ownerKey.length <= 4096 && key !== '' && key.length <= 2048;
