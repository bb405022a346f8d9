// How the files of a draft get to the computer, and how far each has come.
import { createStore } from 'zustand/vanilla';
import { composerAttachmentKey } from '../../features/control-plane/prompts/model/composer-attachment';
import type { ComposerAttachment } from '../../features/control-plane/prompts/model/prompt-attachment';
import type { RuntimeActions } from '../../features/control-plane/runtime/actions';
import type { HeavyQuoteView } from '../../features/heavy-pool/model/quote';
import type { AskToPay } from './ask-to-pay';

export type FileActions = Pick<
  RuntimeActions,
  'admitChatAttachments' | 'admitPrompt' | 'readHeavyQuote' | 'roadForFiles' | 'stageUnsentDraftAttachment' | 'startPickedHeavyUpload'
>;

/** Brings the bytes of an attachment to where its prompt can refer to them. */
export type StageAttachment = (attachment: ComposerAttachment, ownerKey: string, signal: AbortSignal) => Promise<ComposerAttachment>;

/** Writes what has become of an attachment into the draft that shows. */
type Remember = (attachment: ComposerAttachment) => Promise<unknown>;

export interface Bringing {
  /** Waits for what was picked and is not in the box yet. False when it does not come, of which the user is told. */
  readonly picked: () => Promise<boolean>;
  /** Why they cannot go together; null when they can. */
  readonly admit: FileActions['admitPrompt'];
  readonly stage: StageAttachment;
}

export interface Progress {
  /** From 0 to 1, by the attachment's name in its draft. */
  readonly shares: Readonly<Record<string, number>>;
  /** What was picked is made ready for the box. */
  readonly isPlacing: boolean;
  /** A file has come to the computer by way of the paid pool, and the user has not put that word away. */
  readonly isPaid: boolean;
}

export function createBringing(actions: () => FileActions, agree: AskToPay, remember: Remember) {
  const progress = createStore<Progress>(() => ({ shares: {}, isPlacing: false, isPaid: false }));
  const nothing = Promise.resolve(true);
  let placing = nothing;
  return {
    progress,
    picked: () => placing,
    /** Whoever sends meanwhile means these files, too. */
    place<T>(work: Promise<T>): Promise<T> {
      progress.setState({ isPlacing: true });
      const placed = work
        .then(
          () => true,
          () => false,
        )
        .finally(() => {
          if (placing !== placed) return;
          placing = nothing;
          progress.setState({ isPlacing: false });
        });
      placing = placed;
      return work;
    },
    admit: (attachments, signal) => actions().admitPrompt(attachments, signal),
    async stage(attachment, ownerKey, signal) {
      const key = composerAttachmentKey(attachment);
      const onProgress = (share: number) => {
        progress.setState(({ shares }) => ({ shares: { ...shares, [key]: share } }));
      };
      const confirm = (quote: HeavyQuoteView, run?: AbortSignal) => agree('continue', quote, run);
      try {
        const onPaid = () => {
          progress.setState({ isPaid: true });
        };
        return await actions().stageUnsentDraftAttachment(attachment, ownerKey, { signal, onProgress, confirm, remember, onPaid });
      } finally {
        const { [key]: _gone, ...shares } = progress.getState().shares;
        progress.setState({ shares });
      }
    },
  } satisfies Bringing & Readonly<Record<'progress' | 'place', unknown>>;
}
