// Whose copies of attachments stay when the app starts: those in drafts, and those of prompts that may have to go out again.
import { identityOfScope, pcIdentityOf } from '../../core/owner-keys';
import { buildSnapshotOwner } from '../../core/snapshot-owner';
import type { OutboxStore } from '../../storage/outbox-store';
import type { ComposerDraftStore } from './composer-draft-store';
import type { DraftByteStore, IsNeeded, Recovered } from './draft-byte-store';

interface RecoveryDeps {
  readonly draftBytes: DraftByteStore;
  readonly composerDrafts: ComposerDraftStore;
  readonly loadOutbox: OutboxStore['loadOutbox'];
}

/** Deletes only what surely belongs to nobody. An outbox that cannot be read keeps everything. */
export function recoverDraftBytes({ draftBytes, composerDrafts, loadOutbox }: RecoveryDeps): Promise<Recovered> {
  return draftBytes.recover(async (): Promise<IsNeeded> => {
    const outbox = await loadOutbox();
    const copies = new Set(outbox.flatMap(({ composer }) => composer?.attachments.map(({ localRef }) => localRef?.leaseId) ?? []));
    // Prompts that do not say what they carry may carry any copy of their computer, or of any computer.
    const silent = outbox.filter(({ composer }) => composer === undefined).map(({ scope }) => scope);
    const isAnyones = silent.some((scope) => !scope?.accountId);
    const computers = new Set(silent.map((scope) => (scope?.accountId ? pcIdentityOf(buildSnapshotOwner(identityOfScope(scope))) : null)));

    return async ({ ownerKey, leaseId, holders }) => {
      if (copies.has(leaseId)) return true;
      if (isAnyones || computers.has(pcIdentityOf(ownerKey))) return null;
      for (const holder of holders) {
        const [kind, name = ''] = holder.split(/:(.*)/s);
        if (kind === 'draft') {
          if (await composerDrafts.hasLeaseReference(ownerKey, name, leaseId)) return true;
        } else if (kind !== 'outbox' || outbox.some(({ clientRequestId }) => clientRequestId === name)) return null;
      }
      return false;
    };
  });
}
