import { isAbort } from '../../../lib/coded-error';
import { failureText } from '../../features/control-plane/core/failure-text';
import { useOrvoStore } from '../shell/app-core';
import { marketTexts } from './texts';

/** For a favourite that has just changed and counts on the phone already. Whether the computer has it, too, is told when that is known. */
export function useFavoriteSync(tell: (text: string) => void): () => void {
  const sync = useOrvoStore((state) => state.refreshMobileFavorites);
  return () => {
    sync().catch((error: unknown) => {
      if (!isAbort(error)) tell(marketTexts.waits(failureText(error, '')));
    });
  };
}
