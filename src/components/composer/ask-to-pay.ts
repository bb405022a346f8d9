import { deviceCopy } from '../../features/control-plane/core/copy/copy';
import type { HeavyQuoteView } from '../../features/heavy-pool/model/quote';
import { showDialog } from '../../platform/dialog';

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
  return new Promise((resolve) => {
    const answer = (isAgreed: boolean) => () => {
      signal?.removeEventListener('abort', leave);
      resolve(isAgreed && signal?.aborted !== true);
    };
    const leave = answer(false);
    signal?.addEventListener('abort', leave, { once: true });
    showDialog({
      title: words.title,
      message: words.message.join('\n'),
      buttons: [
        { text: words.no, style: 'cancel', onPress: answer(false) },
        { text: words.yes, style: 'primary', onPress: answer(true) },
      ],
    });
  });
};
