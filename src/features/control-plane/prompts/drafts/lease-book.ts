// The journals of all owners. A file is written down before it appears and before it goes, so an end of the app leaves nothing
// behind that the next start cannot clear.
import { entryOf, withEntry, withoutEntry } from '../../../../../lib/records';
import type { ContentCache } from '../../../../platform/content-cache/port';
import { DraftIntegrityError } from '../model/draft-integrity-error';
import type { AttachmentLease } from '../model/prompt-attachment';
import type { CopyPlace, DraftFiles } from './draft-files';
import { decodeLeaseIndex, decodeLeases, encodeLeaseIndex, encodeLeases, isReady, journalPlace, LEASE_INDEX_PLACE } from './model/lease';
import type { Lease, Leases, ReadyLease } from './model/lease';

type LeaseBook = ReturnType<typeof createLeaseBook>;
export type LeaseJournal = Awaited<ReturnType<LeaseBook['open']>>;

export function createLeaseBook(cache: ContentCache, files: DraftFiles) {
  const write = async (place: string, text: string) => {
    await cache.writeContentCache(place, text);
    if ((await cache.readContentCache(place)) !== text) throw new DraftIntegrityError('draft_lease_commit_unverified');
  };

  /** Everybody who ever had a copy. */
  const owners = async () => decodeLeaseIndex(await cache.readContentCache(LEASE_INDEX_PLACE));

  /** The leases of one owner; each change is written at once. */
  const open = async (ownerKey: string) => {
    let leases: Leases = decodeLeases(await cache.readContentCache(journalPlace(ownerKey)), ownerKey);
    const locate = ({ leaseId, uri }: Pick<Lease, 'leaseId' | 'uri'>) => files.locate(ownerKey, leaseId, uri);
    Object.values(leases).forEach(locate);

    const save = async (next: Leases) => {
      if (next === leases) return;
      leases = next;
      await write(journalPlace(ownerKey), encodeLeases(ownerKey, next));
    };
    const put = (lease: Lease) => save(withEntry(leases, lease.leaseId, lease));
    const drop = (leaseId: string) => save(withoutEntry(leases, leaseId));
    const remove = async (lease: Lease) => {
      const place = locate(lease);
      await files.verifyOwnedDraft(lease, place);
      await put({ ...lease, state: 'released' });
      await files.delete(place.uri);
      await drop(lease.leaseId);
    };

    return {
      ownerKey,
      all: () => Object.values(leases),
      has: (leaseId: string) => entryOf(leases, leaseId) !== undefined,
      put,
      drop,
      remove,
      locate,

      /** The lease that a reference in a draft or prompt names, and where its copy lies. */
      find(ref: AttachmentLease): { readonly lease: ReadyLease; readonly place: CopyPlace } {
        const lease = entryOf(leases, ref.leaseId);
        if (!isReady(lease) || lease.size !== ref.size || lease.sha256 !== ref.sha256)
          throw new DraftIntegrityError('draft_attachment_owner');
        const place = locate(lease);
        return { lease, place: { uri: place.uri, relocated: place.relocated || locate(ref).relocated } };
      },

      async hold(lease: Lease, holder: string): Promise<void> {
        if (!lease.holders.includes(holder)) await put({ ...lease, holders: [...lease.holders, holder] });
      },

      /** The last one to let go deletes the copy. */
      async letGo(lease: Lease, holder: string): Promise<void> {
        const holders = lease.holders.filter((one) => one !== holder);
        if (holders.length === lease.holders.length) return;
        if (holders.length > 0 || lease.state === 'copying') await put({ ...lease, holders });
        else await remove({ ...lease, holders });
      },
    };
  };

  return {
    owners,
    open,
    async addOwner(ownerKey: string): Promise<void> {
      const known = await owners();
      if (!known.includes(ownerKey)) await write(LEASE_INDEX_PLACE, encodeLeaseIndex([...known, ownerKey]));
    },
  };
}
