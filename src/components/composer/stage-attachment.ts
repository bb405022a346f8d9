import type { ComposerAttachment } from '../../features/control-plane/prompts/model/prompt-attachment';
import { composerTexts } from './texts';

/** Brings the bytes of an attachment to where its prompt can refer to them. */
export type StageAttachment = (attachment: ComposerAttachment, ownerKey: string, signal: AbortSignal) => Promise<ComposerAttachment>;

/** What travels in the prompt itself, or was brought there before, can go. There is no road yet for anything larger. */
export const stageUnsentDraftAttachment: StageAttachment = (attachment) => {
  const { submitted, localRef, stagingId, needsRestage, name } = attachment;
  const isThere = submitted === true || localRef === undefined || (stagingId !== '' && needsRestage !== true);
  return isThere ? Promise.resolve(attachment) : Promise.reject(new Error(composerTexts.cannotCarry(name)));
};
