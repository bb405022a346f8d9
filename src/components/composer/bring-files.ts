// How the files of a draft get to the computer, and how far each has come.
import { createStore } from 'zustand/vanilla';
import type { Drafts } from '../../features/control-plane/prompts/drafts/create-drafts';
import { composerAttachmentKey } from '../../features/control-plane/prompts/model/composer-attachment';
import type { ComposerAttachment } from '../../features/control-plane/prompts/model/prompt-attachment';
import type { RuntimeActions } from '../../features/control-plane/runtime/actions';
import type { HeavyQuoteView } from '../../features/heavy-pool/model/quote';
import type { AskToPay } from './ask-to-pay';
import type { DraftContext } from './composer-editor';

export type FileActions = Pick<
  RuntimeActions,
  'admitChatAttachments' | 'admitPrompt' | 'readHeavyQuote' | 'roadForFiles' | 'stageUnsentDraftAttachment' | 'startPickedHeavyUpload'
>;

/** Brings the bytes of an attachment to where its prompt can refer to them, and notes that in the draft. */
export type StageAttachment = (attachment: ComposerAttachment, draft: DraftContext, signal: AbortSignal) => Promise<ComposerAttachment>;

export interface Bringing {
  /** Why they cannot go together; null when they can. */
  readonly admit: FileActions['admitPrompt'];
  readonly stage: StageAttachment;
}

export interface Progress {
  /** From 0 to 1, by the attachment's name in its draft. */
  readonly shares: Readonly<Record<string, number>>;
  /** A file has come to the computer through the paid pool, and the user has not closed the notice about it. */
  readonly isPaid: boolean;
}

export function createBringing(actions: () => FileActions, agree: AskToPay, drafts: Pick<Drafts, 'changeComposerDraft'>) {
  const progress = createStore<Progress>(() => ({ shares: {}, isPaid: false }));
  return {
    progress,
    admit: (attachments, signal) => actions().admitPrompt(attachments, signal),
    async stage(attachment, { ownerKey, key: draftKey }, signal) {
      const key = composerAttachmentKey(attachment);
      const onProgress = (share: number) => {
        progress.setState(({ shares }) => ({ shares: { ...shares, [key]: share } }));
      };
      /** What has become of it on its way; nothing when the user has taken it out. */
      const remember = (known: ComposerAttachment) => drafts.changeComposerDraft(ownerKey, draftKey, { kind: 'staged', attachment: known });
      const confirm = (quote: HeavyQuoteView, run?: AbortSignal) => agree('continue', quote, run);
      try {
        const onPaid = () => {
          progress.setState({ isPaid: true });
        };
        const options = { signal, onProgress, confirm, remember, onPaid };
        const staged = await actions().stageUnsentDraftAttachment(attachment, ownerKey, options);
        // Whatever becomes of the others, this one is not paid for again.
        await remember(staged);
        return staged;
      } finally {
        const { [key]: _gone, ...shares } = progress.getState().shares;
        progress.setState({ shares });
      }
    },
  } satisfies Bringing & Readonly<Record<'progress', unknown>>;
}
