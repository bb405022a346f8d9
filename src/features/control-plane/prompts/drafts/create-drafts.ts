// The app's drafts, as the composer, the attachments and the sending of prompts use them. They outlast every generation of the
// runtime.
import type { Clock } from '../../../../../lib/clock';
import type { Random } from '../../../../../lib/random';
import type { ContentCache } from '../../../../platform/content-cache/port';
import type { LargeFiles } from '../../../../platform/large-files/port';
import type { OtherPages } from '../../../../platform/other-pages/port';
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
  /** Which show the same drafts. */
  readonly pages?: OtherPages;
}

export type Drafts = ReturnType<typeof createDrafts>;

export function createDrafts({ contentCache: cache, files, loadOutbox, clock, random, pages }: DraftsDeps) {
  const composerDrafts = createComposerDraftStore(cache, clock.wall, pages);
  const draftBytes = createDraftByteStore({ cache, files: createDraftFiles(files), clock, random });
  /** Work on a draft, and the draft's key. */
  const unsettled = new Map<Promise<unknown>, string>();
  let recovery: Promise<Recovered> | undefined;
  /** Once in the life of the process; everybody shares its outcome. */
  const recover = () => (recovery ??= recoverDraftBytes({ draftBytes, composerDrafts, loadOutbox }));

  /** Until the work has ended, the draft stays where it is. */
  const settling = <Work extends Promise<unknown>>(key: string, work: Work): Work => {
    const forget = () => unsettled.delete(work);
    unsettled.set(work, key);
    work.then(forget, forget);
    return work;
  };
  const settled = (key: string) => Promise.allSettled(Array.from(unsettled).flatMap(([work, of]) => (of === key ? [work] : [])));

  return {
    arrivals: createArrivals(),
    loadComposerDraft: composerDrafts.load,
    saveComposerDraft: composerDrafts.save,
    /** Saves while somebody writes. */
    openAutosave() {
      const autosave = createDraftAutosave(clock, composerDrafts.save);
      const update: typeof autosave.update = (owner, key, content) => settling(key, autosave.update(owner, key, content));
      return { ...autosave, update };
    },
    settling,
    flushComposerDraft: composerDrafts.flush,
    changeComposerDraft: composerDrafts.applyChange,
    subscribeComposerDraft: composerDrafts.subscribe,
    carryHomeDraft: createCarryDraft(composerDrafts, draftBytes, settled),
    hasUnsent: (accountId: string) => hasUnsent({ cache, loadOutbox }, accountId),
    prepareDraftHandoff: composerDrafts.prepareHandoff,
    holdsDraftHandoff: composerDrafts.holds,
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
