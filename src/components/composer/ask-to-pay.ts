import { unlessLeft } from '../../../lib/unless-left';
import { deviceCopy } from '../../features/control-plane/core/copy/copy';
import type { HeavyQuoteView } from '../../features/heavy-pool/model/quote';
import { askInDialog } from '../../platform/dialog';

/** Shows what the paid pool costs. "continue": for a file that stands in a draft. An answer after the signal counts as no. */
export type AskToPay = (kind: 'upload' | 'continue', quote: HeavyQuoteView, signal?: AbortSignal) => Promise<boolean>;

export const askToPay: AskToPay = async (kind, { lines, isFree }, signal) => {
  if (signal?.aborted === true) return false;
  const { heavy } = deviceCopy();
  const words = {
    upload: { title: heavy.quote, message: lines, no: heavy.close, yes: heavy.accept },
    continue: {
      title: heavy.continuation,
      message: isFree ? lines : [...lines, heavy.paid],
      no: heavy.keepDraft,
      yes: heavy.continueLabel,
    },
  }[kind];
  const question = askInDialog({
    title: words.title,
    message: words.message.join('\n'),
    buttons: [
      { text: words.no, style: 'cancel' },
      { text: words.yes, style: 'primary' },
    ],
  });
  return signal === undefined ? question : unlessLeft(question, signal).catch(() => false);
};
