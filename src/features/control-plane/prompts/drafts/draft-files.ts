// The files behind the copies of attachments: where they lie, and the work on them that the system does.
import type { Files } from '../../../../platform/files/port';
import type { LoadNativeAssets } from '../../../../platform/native-assets/port';
import { isSha256, sha256HexOfText } from '../../../../../lib/sha256';
import { DraftIntegrityError } from '../model/draft-integrity-error';
import type { Lease } from './model/lease';
import { copyDirectory, copyHash, resolveDraftByteLocation } from './model/lease-place';

/** Where a copy lies now. */
export interface CopyPlace {
  readonly uri: string;
  /** The system has moved the app since: the copy must be proven before it is used. */
  readonly relocated: boolean;
}

interface DraftFilesDeps {
  readonly files: Files;
  readonly loadAssets: LoadNativeAssets;
  /** Whether the system may move the app's files between two starts. Android and browsers never do. */
  readonly mayRelocate?: boolean;
}

export type DraftFiles = ReturnType<typeof createDraftFiles>;

export function createDraftFiles({ files, loadAssets, mayRelocate = false }: DraftFilesDeps) {
  const directoryOf = (ownerKey: string) => {
    if (files.documentDirectory === '') throw new DraftIntegrityError('draft_directory_unavailable');
    return files.documentDirectory + copyDirectory(ownerKey);
  };
  const uriOf = (ownerKey: string, leaseId: string) => `${directoryOf(ownerKey)}${copyHash(leaseId)}.bin`;
  const remove = (uri: string) => {
    if (files.info(uri) !== null) files.delete(uri);
  };

  return {
    /** Everything below is there once this settles. */
    ready: () => files.ready(),
    uriOf,
    locate(ownerKey: string, leaseId: string, recorded: string): CopyPlace {
      const uri = uriOf(ownerKey, leaseId);
      return { uri, relocated: resolveDraftByteLocation(recorded, uri, mayRelocate) };
    },
    size: (uri: string): number | null => files.info(uri)?.size ?? null,
    freeBytes: () => files.freeBytes(),

    async hash(uri: string): Promise<string> {
      const assets = await loadAssets();
      if (assets?.hashFile === undefined) throw new DraftIntegrityError('draft_copy_backend_unavailable');
      return assets.hashFile(uri);
    },
    /** Answers the digest of what was written. */
    async copy(source: string, ownerKey: string, { uri, size }: Lease): Promise<string> {
      const assets = await loadAssets();
      if (assets?.copyDurable === undefined) throw new DraftIntegrityError('draft_copy_backend_unavailable');
      files.makeDirectory(directoryOf(ownerKey));
      const copy = await assets.copyDurable(source, uri, size);
      if (copy.size !== size || !isSha256(copy.sha256)) throw new DraftIntegrityError('draft_copy_unverified');
      return copy.sha256;
    },
    /** Fails unless a copy that was moved is the one that the lease tells of. */
    async prove(ownerKey: string, { state, leaseId, size, sha256 }: Lease, { uri, relocated }: CopyPlace): Promise<void> {
      if (!relocated) return;
      if (state === 'copying' || sha256 === undefined) throw new DraftIntegrityError('draft_relocation_unproven');
      const assets = await loadAssets();
      if (assets?.verifyOwnedDraft === undefined) throw new DraftIntegrityError('draft_relocation_backend_unavailable');
      await assets.verifyOwnedDraft(uri, sha256HexOfText(ownerKey), copyHash(leaseId), size, sha256);
    },
    async delete(uri: string): Promise<void> {
      remove(uri);
      remove(`${uri}.tmp`);
      await files.flushed();
    },
  };
}
