// The app's drafts, as the composer, the attachments and the sending of prompts use them. They outlast every generation of the
// runtime.
import type { Clock } from '../../../../../lib/clock';
import type { Random } from '../../../../../lib/random';
import type { ContentCache } from '../../../../platform/content-cache/port';
import type { LargeFiles } from '../../../../platform/large-files/port';
import type { OutboxStore } from '../../storage/outbox-store';
import type { AttachmentLease } from '../model/prompt-attachment';
import { createArrivals } from './arrivals';
import { createCarryDraft } from './carry-draft';
import { createComposerDraftStore } from './composer-draft-store';
import { createConsumeDraftHandoff } from './consume-draft-handoff';
import { createDraftAutosave } from './draft-autosave';
import { createDraftByteStore } from './draft-byte-store';
import type { Recovered } from './draft-byte-store';
import { createDraftFiles } from './draft-files';
import { hasUnsent } from './has-unsent';
import { recoverDraftBytes } from './recover-draft-bytes';

interface DraftsDeps {
  readonly contentCache: ContentCache;
  readonly files: LargeFiles;
  readonly loadOutbox: OutboxStore['loadOutbox'];
  readonly clock: Pick<Clock, 'wall' | 'schedule'>;
  readonly random: Random;
}

export type Drafts = ReturnType<typeof createDrafts>;

export function createDrafts({ contentCache: cache, files, loadOutbox, clock, random }: DraftsDeps) {
  const composerDrafts = createComposerDraftStore(cache, clock.wall);
  const draftBytes = createDraftByteStore({ cache, files: createDraftFiles(files), clock, random });
  const carryHomeDraft = createCarryDraft(composerDrafts, draftBytes);
  /** What somebody writes this very moment, on its way to the disk. */
  const written = new Set<Promise<void>>();
  let recovery: Promise<Recovered> | undefined;
  /** Once in the life of the process; everybody shares its outcome. */
  const recover = () => (recovery ??= recoverDraftBytes({ draftBytes, composerDrafts, loadOutbox }));

  return {
    arrivals: createArrivals(),
    loadComposerDraft: composerDrafts.load,
    saveComposerDraft: composerDrafts.save,
    /** Saves while somebody writes. */
    openAutosave() {
      const autosave = createDraftAutosave(clock, composerDrafts.save);
      const update: typeof autosave.update = (...draft) => {
        const saved = autosave.update(...draft);
        const forget = () => written.delete(saved);
        written.add(saved);
        saved.then(forget, forget);
        return saved;
      };
      return { ...autosave, update };
    },
    flushComposerDraft: composerDrafts.flush,
    changeComposerDraft: composerDrafts.applyChange,
    subscribeComposerDraft: composerDrafts.subscribe,
    async carryHomeDraft(...way: Parameters<typeof carryHomeDraft>): Promise<void> {
      await Promise.allSettled(written);
      await carryHomeDraft(...way);
    },
    hasUnsent: (accountId: string) => hasUnsent({ cache, loadOutbox }, accountId),
    prepareDraftHandoff: composerDrafts.prepareHandoff,
    /** Only what the draft says is elsewhere; files stay where they are. */
    dropComposerDraft: composerDrafts.consume,
    /** For a prompt that is saved in the outbox under this id. */
    consumeDraftHandoff: createConsumeDraftHandoff({ draftBytes, composerDrafts, loadOutbox }),

    recoverDraftAttachmentBytes: recover,
    /** Never before the copies of former runs are sorted out. */
    async retainDraftAttachmentBytes(...copy: Parameters<typeof draftBytes.retain>): Promise<AttachmentLease> {
      await recover();
      return draftBytes.retain(...copy);
    },
    findShareImport: draftBytes.findShareImport,
    resolveDraftAttachmentBytes: draftBytes.resolve,
    holdDraftAttachmentBytes: draftBytes.holdForDraft,
    releaseDraftAttachmentBytes: draftBytes.releaseDraft,
    releaseOutboxAttachmentBytes: draftBytes.releaseOutbox,
  };
}
