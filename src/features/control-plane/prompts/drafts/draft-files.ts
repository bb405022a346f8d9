// The files behind the copies of attachments, and where they lie.
import type { LargeFiles } from '../../../../platform/large-files/port';
import { DraftIntegrityError } from '../model/draft-integrity-error';
import type { Lease } from './model/lease';
import { copyDirectory, copyHash, resolveDraftByteLocation } from './model/lease-place';

/** Where a copy lies now. */
export interface CopyPlace {
  readonly uri: string;
  /** The system has moved the app since: the copy must be proven before it is used. */
  readonly relocated: boolean;
}

export type DraftFiles = ReturnType<typeof createDraftFiles>;

/** `mayRelocate`: whether the system may move the app's files between two starts. Android and browsers never do. */
export function createDraftFiles(files: LargeFiles, mayRelocate = false) {
  const uriOf = (ownerKey: string, leaseId: string) => `${files.directory}${copyDirectory(ownerKey)}${copyHash(leaseId)}.bin`;

  return {
    uriOf,
    locate(ownerKey: string, leaseId: string, recorded: string): CopyPlace {
      const uri = uriOf(ownerKey, leaseId);
      return { uri, relocated: resolveDraftByteLocation(recorded, uri, mayRelocate) };
    },
    size: files.size,
    freeBytes: files.availableBytes,
    hash: files.hashFile,
    /** Answers the digest of what was written. */
    async copyVerified(source: string, { uri, size }: Lease): Promise<string> {
      const copy = await files.copy(source, uri);
      if (copy.size !== size) throw new DraftIntegrityError('draft_copy_unverified');
      return copy.sha256;
    },
    /** Fails unless a copy that was moved is the one that the lease tells of. */
    async verifyOwnedDraft({ state, size, sha256 }: Lease, { uri, relocated }: CopyPlace): Promise<void> {
      if (!relocated) return;
      if (state === 'copying' || sha256 === undefined) throw new DraftIntegrityError('draft_relocation_unproven');
      if ((await files.size(uri)) !== size || (await files.hashFile(uri)) !== sha256)
        throw new DraftIntegrityError('draft_attachment_missing_or_changed');
    },
    delete: files.delete,
  };
}
